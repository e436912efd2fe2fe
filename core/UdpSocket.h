#pragma once

#include <cstddef>
#include <cstdint>
#include <netinet/in.h>
#include <sys/types.h>

// Datagrams over IPv4. Each gives the system call's result.
int udpSocketOpen();
int udpSocketClose (int socket);
int udpSocketBind (int socket, uint16_t port); // on every local address
ssize_t udpReceive (int socket, void* buffer, size_t size, sockaddr_in* sender);
ssize_t udpSend (int socket, const void* buffer, size_t size, const sockaddr_in* receiver);
