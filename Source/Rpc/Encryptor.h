// Obfuscates messages on the wire by XOR with a key that travels in the message. This gives no security; TLS does. Both
// ends agree on an encoding: "x" masks, "gx" compresses and then masks, and "" leaves the bytes unchanged.
#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace Encryptor {

std::string Encrypt(std::string_view encoding, std::string_view bytes);  // An unknown encoding changes nothing.
// An unknown encoding is detected from the first bytes. Throws if the result would be longer than `limit`.
std::string Decrypt(std::string_view encoding, std::string_view bytes, size_t limit = 16 * 1024 * 1024);

using Coder = std::function<std::string(std::string_view bytes)>;  // A decoder throws for bytes that it can't read.
void Register(const std::string& encoding, Coder encrypt, Coder decrypt);  // Adds or replaces an encoding.

}  // namespace Encryptor
