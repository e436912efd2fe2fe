#include "core/UdpSocket.h"

#include <sys/socket.h>
#include <unistd.h>

int udpSocketOpen()
{
    return socket (AF_INET, SOCK_DGRAM, IPPROTO_UDP);
}

int udpSocketClose (int socket)
{
    return close (socket);
}

int udpSocketBind (int socket, uint16_t port)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons (port);
    address.sin_addr.s_addr = htonl (INADDR_ANY);
    return bind (socket, reinterpret_cast<const sockaddr*> (&address), sizeof (address));
}

ssize_t udpReceive (int socket, void* buffer, size_t size, sockaddr_in* sender)
{
    socklen_t length = sizeof (*sender);
    return recvfrom (socket, buffer, size, 0, reinterpret_cast<sockaddr*> (sender), &length);
}

ssize_t udpSend (int socket, const void* buffer, size_t size, const sockaddr_in* receiver)
{
    return sendto (socket, buffer, size, 0, reinterpret_cast<const sockaddr*> (receiver), sizeof (*receiver));
}
