#include "net/coop_pass.h"

#include <fmt/format.h>

#include <random>
#include <sstream>

#include "foundation/file_utils.h"
#include "foundation/md5.h"
#include "foundation/record_json.h"

RT_DESCRIBE(rpg::CoopPass) {
  type.stored("room", &CoopPass::room).stored("heroID", &CoopPass::heroID).stored("secret", &CoopPass::secret);
}

namespace rpg {

using vald::engine::FileUtils;

static std::string File() {
  return FileUtils::MakeDataFolderPath("way_back");
}

std::string CoopPass::NewSecret() {
  std::random_device chance;
  return fmt::format("{:08x}{:08x}{:08x}{:08x}", chance(), chance(), chance(), chance());
}

std::string CoopPass::ProofOf(std::string_view secret) {
  return vald::crypto::MD5::Compute_Base64("proof " + std::string(secret));
}

// One pass a line, the latest last.
static std::string Kept() {
  return FileUtils::Exists(File()) ? FileUtils::ReadTextFile(File()) : "";
}

std::string CoopPass::Find(std::string_view room, std::string_view heroID) {
  std::string secret;
  std::istringstream lines(Kept());
  for (std::string line; std::getline(lines, line);)
    if (auto pass = vald::FromJSON<CoopPass>(line); pass && pass->room == room && pass->heroID == heroID)
      secret = pass->secret;
  return secret;
}

void CoopPass::Keep() const {
  constexpr std::size_t kMostBytes = 16 << 10;  // about a hundred passes
  std::string all = Kept() + '\n' + vald::ToJSON(*this);
  if (all.size() > kMostBytes) all.erase(0, all.find('\n', all.size() - kMostBytes));
  FileUtils::WriteFile(File(), all);
}

}  // namespace rpg
