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

static std::string PassesFile() {
  return FileUtils::MakeDataFolderPath("way_back");
}

std::string CoopPass::NewSecret() {
  std::random_device randomDevice;
  return fmt::format("{:08x}{:08x}{:08x}{:08x}", randomDevice(), randomDevice(), randomDevice(), randomDevice());
}

std::string CoopPass::ProofOf(std::string_view secret) {
  return vald::crypto::MD5::Compute_Base64("proof " + std::string(secret));
}

// Returns the stored passes: one on each line, the latest at the end.
static std::string LoadPasses() {
  return FileUtils::Exists(PassesFile()) ? FileUtils::ReadTextFile(PassesFile()) : "";
}

std::string CoopPass::Find(std::string_view room, std::string_view heroID) {
  std::string secret;
  std::istringstream lines(LoadPasses());
  for (std::string line; std::getline(lines, line);)
    if (auto pass = vald::FromJSON<CoopPass>(line); pass && pass->room == room && pass->heroID == heroID)
      secret = pass->secret;
  return secret;
}

void CoopPass::Save() const {
  constexpr std::size_t kMaxFileSize = 16 << 10;  // about a hundred passes
  std::string all = LoadPasses() + '\n' + vald::ToJSON(*this);
  if (all.size() > kMaxFileSize) all.erase(0, all.find('\n', all.size() - kMaxFileSize));
  FileUtils::WriteFile(PassesFile(), all);
}

}  // namespace rpg
