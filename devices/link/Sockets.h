#pragma once

#include <netinet/in.h>

// Waits for devices on the network, without the limits of select().

bool waitReadable (int socket, double milliseconds);
/** A TCP connection, or -1 when none is made in time. */
int connectTcp (const sockaddr_in& address, double milliseconds);
