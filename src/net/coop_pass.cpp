#include "net/coop_pass.h"

#include <fmt/format.h>

#include <random>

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

using Passes = std::vector<CoopPass>;  // the latest first

static Passes Kept() {
  if (!FileUtils::Exists(File())) return {};
  return vald::FromJSON<Passes>(FileUtils::ReadTextFile(File())).value_or(Passes());
}

std::string CoopPass::Find(std::string_view room, std::string_view heroID) {
  for (const CoopPass& pass : Kept())
    if (pass.room == room && pass.heroID == heroID) return pass.secret;
  return "";
}

void CoopPass::Keep() const {
  constexpr std::size_t kMost = 100;
  Passes passes = Kept();
  passes.insert(passes.begin(), *this);
  passes.resize(std::min(passes.size(), kMost));
  FileUtils::WriteFile(File(), vald::ToJSON(passes));
}

}  // namespace rpg
