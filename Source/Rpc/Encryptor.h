// How messages look on the wire: mixed with a key that travels in the message itself. It keeps nobody out, and the
// link's own encryption is what protects. Both ends name the encoding: "x" mixes, "gx" packs first, "" leaves the bytes
// alone.
#pragma once

#include <string>
#include <string_view>

namespace Encryptor {

std::string Encrypt(std::string_view encoding, std::string_view bytes);  // an unknown one leaves the bytes alone
std::string Decrypt(std::string_view encoding, std::string_view bytes);  // an unknown one is told by the first bytes

}  // namespace Encryptor
