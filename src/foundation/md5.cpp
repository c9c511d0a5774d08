/*
 * Hashes bytes with OpenSSL's MD5, and texts by way of their UTF-16 bytes, printed as hex or
 * Base64.
 */
#include "foundation/md5.h"

#include <openssl/evp.h>

#include <stdexcept>

#include "runtime/core/text.h"

namespace vald::crypto {

static Bytes DigestOf(std::string_view text) {
  // Two bytes for each UTF-16 unit, so a character outside the basic plane takes four.
  Bytes units(2 * rt::CountUtf16(text));
  utils::String::StringToBytes(text, units, 0);
  return MD5::Compute(units);
}

Bytes MD5::Compute(ByteView data) {
  if (data.empty()) return {};
  Bytes digest(16);
  if (!EVP_Digest(data.data(), data.size(), digest.data(), nullptr, EVP_md5(), nullptr))
    throw std::runtime_error("this system offers no MD5");
  return digest;
}

std::string MD5::Compute_Hex(std::string_view data) {
  return utils::String::ByteArrayToHexString(DigestOf(data));
}

std::string MD5::Compute_Base64(std::string_view data) {
  return rt::ToBase64(DigestOf(data));
}

}  // namespace vald::crypto
