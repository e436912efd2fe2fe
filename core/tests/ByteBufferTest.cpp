/*
 * Tests the byte buffer with its line end search, the polynomial functions and the UDP calls. The
 * socket test needs no partner, as one socket sends to its own port over loopback.
 */
#include "core/ByteBuffer.h"
#include "core/Polynomial.h"
#include "core/UdpSocket.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>

TEST (ByteBuffer, OwnsItsBytes)
{
    ByteBuffer a ("abcd", 4), b;
    EXPECT_EQ (b.Resize (0), 0u);
    b = a;
    b.SetByte (0, 'x');
    // Index 4 is just past the four bytes; the write must leave them as they are.
    b.SetByte (4, 'x');
    // Assigning a buffer to itself must keep its bytes.
    b = *&b;
    EXPECT_EQ (std::memcmp (a.GetData(), "abcd", 4), 0);
    EXPECT_EQ (b.Resize (8), 8u);
    EXPECT_EQ (std::memcmp (b.GetPtr (0), "xbcd", 4), 0);
    EXPECT_EQ (b.Resize (2), 2u);
    EXPECT_EQ (b.Resize (0), 0u);
    EXPECT_EQ (b.GetData(), nullptr);
}

TEST (ByteBuffer, LineEnds)
{
    // The result is the position after the line end, or -1 without one.
    EXPECT_EQ (findLineEnd ({"ab\n", 3}), 3);
    EXPECT_EQ (findLineEnd ({"abc", 3}), -1);
    EXPECT_EQ (findLastLineEnd ({"\na\rb", 4}), 3);
    EXPECT_EQ (findLastLineEnd ({}), -1);
}

TEST (Polynomial, PassesThroughItsPoints)
{
    // Coefficients start with the constant: 1 + 2 * 2 + 3 * 4 = 17.
    EXPECT_EQ (polyEvaluate ({1, 2, 3}, 2), 17.0);
    std::vector<double> coefficients;
    EXPECT_EQ (interpolatePolynomial ({{0, 1}, {1, 3}, {2, 7}}, coefficients), 3);
    EXPECT_THAT (coefficients, testing::Pointwise (testing::DoubleNear (1e-12), {1.0, 1.0, 1.0}));
    EXPECT_EQ (logDigitSearch (10, 1000), 3.0);
    EXPECT_EQ (logDigitSearch (2, 8), 3.0);
    EXPECT_NEAR (logDigitSearch (10, 5), std::log10 (5.0), 1e-14);
}

TEST (UdpSocket, SendsToItself)
{
    const int socket = udpSocketOpen();
    // Port 0 lets the system choose a free one, which getsockname then tells.
    ASSERT_EQ (udpSocketBind (socket, 0), 0);
    sockaddr_in address;
    socklen_t length = sizeof (address);
    getsockname (socket, reinterpret_cast<sockaddr*> (&address), &length);
    address.sin_addr.s_addr = htonl (INADDR_LOOPBACK);
    ASSERT_EQ (udpSend (socket, "hello", 5, &address), 5);
    char buffer[16];
    sockaddr_in sender;
    EXPECT_EQ (udpReceive (socket, buffer, sizeof (buffer), &sender), 5);
    EXPECT_EQ (sender.sin_port, address.sin_port);
    EXPECT_EQ (udpSocketClose (socket), 0);
}
