#pragma once

#include <cstdint>
#include <optional>
#include <string>

// Solves a 3x3x3 cube. A cube is a text of 54 letters from U, R, F, D, L, B: the stickers of the faces U, R, F, D, L, B, each
// row by row as seen from outside, and each letter the face whose centre has the sticker's colour.
namespace CubeSolver
{

/** Accepts white space, small letters, the colours W, G, Y, O for U, F, D, L, and faces in any order; empty when there are not
    54 letters. */
std::string NormalizeFacelets (const std::string& text);

/** The moves that solve the cube or turn it into the target, each followed by a space; empty when there is nothing to do or
    the cube is none. */
std::string Solve (const std::string& facelets, const std::string* target = nullptr);

/** The cube whose solution turns the given one into the target. */
std::string RelativeCube (const std::string& facelets, const std::string& target);

/** Empty for no legal cube, when no solution has at most that many moves, and when the time is over. With the separator ". "
    stands between the two phases. */
std::optional<std::string> Search (const std::string& facelets, int maxDepth, std::int64_t timeoutSeconds, bool separator,
                                   const char* cacheFolder = nullptr);

} // namespace CubeSolver
