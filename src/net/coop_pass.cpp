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

std::string CoopPass::Find(std::string_view room, std::string_view heroID) {
  auto pass = FileUtils::Exists(File()) ? vald::FromJSON<CoopPass>(FileUtils::ReadTextFile(File())) : std::nullopt;
  return pass && pass->room == room && pass->heroID == heroID ? pass->secret : "";
}

void CoopPass::Keep() const {
  FileUtils::WriteFile(File(), vald::ToJSON(*this));
}

}  // namespace rpg
