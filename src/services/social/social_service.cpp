#include "services/social/social_service.h"

#include "foundation/log.h"
#include "runtime/core/log_limits.h"
#include "services/social/social_engine.h"

RT_DESCRIBE_NESTED(vald::social::Social, Achievement) {
  type.stored("id", &Achievement::gameID)
      .stored("percentCompleted", &Achievement::percentCompleted)
      .stored("currentValue", &Achievement::currentValue);
}
RT_DESCRIBE_NESTED(vald::social::Social, Leaderboard) {
  type.stored("id", &Leaderboard::gameID).stored("value", &Leaderboard::value);
}
RT_DESCRIBE_NESTED(vald::social::Social, State) {
  type.stored("achievements", &State::achievements)
      .stored("leaderboards", &State::leaderboards)
      .stored("providerStates", &State::providerStates);
}

namespace vald::social {

namespace {

template <class Record>
using Records = rt::OrderedMap<std::string, std::shared_ptr<Record>>;

template <class Record, class Params>
void MakeRecords(const std::vector<Params>& definitions, Records<Record>& records) {
  for (const Params& params : definitions) {
    if (params.gameID.empty() || params.platformID.empty()) continue;
    auto record = std::make_shared<Record>();
    static_cast<Params&>(*record) = params;
    records.Add(params.gameID, record);
  }
}

template <class Record>
Record* Find(const Records<Record>& records, std::string_view id) {
  auto* record = records.Get(id);
  return record ? record->get() : nullptr;
}

template <class Record>
std::vector<std::shared_ptr<Record>> AllOf(const Records<Record>& records) {
  std::vector<std::shared_ptr<Record>> all;
  for (const auto& entry : records) all.push_back(entry.second);
  return all;
}

// All records, and those in the list that aren't defined today, for instance because a file has a mistake.
template <class Record>
std::vector<std::shared_ptr<Record>> IncludingUndefined(
    const Records<Record>& records, const std::optional<std::vector<std::shared_ptr<Record>>>& saved) {
  std::vector<std::shared_ptr<Record>> all = AllOf(records);
  if (saved)
    std::ranges::copy_if(*saved, std::back_inserter(all),
                         [&](const auto& record) { return record && !records.contains(record->gameID); });
  return all;
}

// Calls apply(record, saved) for each saved record that is still defined, and logs the others.
template <class Record>
void ForEachSaved(const std::optional<std::vector<std::shared_ptr<Record>>>& list, const Records<Record>& records,
                  std::string_view what, auto apply) {
  if (!list) return LOG::Warning(fmt::format("Social: the saved state has no {}", what));
  for (const std::shared_ptr<Record>& saved : *list) {
    if (auto* record = saved ? records.Get(saved->gameID) : nullptr) apply(*record, *saved);
    else LOG::Warning(fmt::format("Social: '{}' is none of the {}", saved ? saved->gameID : "", what));
  }
}

}  // namespace

// --- Leaderboard

void Social::Leaderboard::SetValue(std::int64_t v) {
  if (v <= 0 || v <= value) return;
  value = v;
  uploaded = false;
}

void Social::Leaderboard::SetServerValue(std::int64_t v) {
  uploaded = v >= value;
  value = std::max(value, v);
}

void Social::Leaderboard::Reset(std::int64_t v) {
  if (v < 0) return;
  value = v;
  uploaded = v == 0;
}

// --- Life

void Social::Init(const std::vector<IAchievementParams>& achievements,
                  const std::vector<ILeaderboardParams>& leaderboards, const rt::Value& param, const rt::Value& state) {
  if (m_provider) return;
  std::shared_ptr<State> saved = state.Shared<State>();
  m_state = saved ? saved : std::make_shared<State>();
  try {
    auto provider = std::make_unique<Social_Engine>();
    provider->Init(achievements, leaderboards, param, m_state->providerStates[kProviderName]);
    m_provider = std::move(provider);
  } catch (...) {
    return LOG::Exception("Social");
  }

  MakeRecords(achievements, m_achievements);
  MakeRecords(leaderboards, m_leaderboards);
  for (const auto& entry : m_achievements) Submit(*entry.second);
  if (saved) Restore(*saved);
}

void Social::Restore(const State& state) {
  int lines = 8;  // log lines: a save may name thousands that aren't defined
  rt::ScopedLogLimit logLimit(lines);
  ForEachSaved(state.achievements, m_achievements, "achievements", [](auto& record, const Achievement& saved) {
    record->percentCompleted = std::clamp(saved.percentCompleted, 0.0, 100.0);
    record->currentValue = saved.currentValue;
  });
  ForEachSaved(state.leaderboards, m_leaderboards, "leaderboards",
               [&](auto& record, const Leaderboard& saved) { SetLeaderboardScore(record->gameID, saved.value); });
}

std::shared_ptr<Social::State> Social::GetState() {
  if (!m_provider) return nullptr;
  m_state->achievements = IncludingUndefined(m_achievements, m_state->achievements);
  m_state->leaderboards = IncludingUndefined(m_leaderboards, m_state->leaderboards);
  m_state->providerStates[kProviderName] = m_provider->GetState();
  return m_state;
}

void Social::Update() {
  if (!m_provider) return;
  m_provider->Update();
  if (m_hasAchievements)
    for (const Achievement* record : std::exchange(m_achievementSubmissions, {}))
      m_provider->SubmitAchievement(record->gameID, record->percentCompletedProvider(), record->currentValue,
                                    [](const std::string& error) {
                                      if (!error.empty()) LOG::Error("Submit achievement: " + error);
                                    });
  if (m_hasLeaderboards)
    for (const auto& [record, score] : std::exchange(m_leaderboardSubmissions, {})) SendScore(record, score);
}

void Social::Flush() {
  if (m_provider) m_provider->Flush();
}

// --- The player

void Social::Authenticate(Handler onAuthenticated) {
  if (m_provider) AuthenticateWithScreen(ShowUIScreen::None, std::move(onAuthenticated));
}

void Social::AuthenticateWithScreen(ShowUIScreen screen, Handler onAuthenticated) {
  if (!m_provider) {
    if (onAuthenticated) onAuthenticated("not initialized");
    return;
  }
  m_showUIScreenOnAuthenticate = screen;
  try {
    m_provider->Authenticate([me = rt::Ref<Social>(this), onAuthenticated](const std::string& error) {
      if (me) me->OnAuthenticated(error, onAuthenticated);
    });
  } catch (...) {
    LOG::Exception("Social");
  }
}

void Social::OnAuthenticated(const std::string& error, const Handler& onAuthenticated) {
  if (error.empty()) {
    LOG::Log("onAuthenticated, checking achievements");
    ShowUIScreen screen = std::exchange(m_showUIScreenOnAuthenticate, ShowUIScreen::None);
    if (screen == ShowUIScreen::Achievements) ShowAchievementsUI();
    if (screen == ShowUIScreen::Leaderboard) ShowLeaderboardUI();
    RequestAchievementsAndLeaderboards();
  } else {
    LOG::Error("Failed to authenticate user. error=" + error);
  }
  if (onAuthenticated) onAuthenticated(error);
}

std::optional<IUserProfile> Social::player() const {
  return m_provider ? std::optional(m_provider->profile()) : std::nullopt;
}

void Social::ShowAchievementsUI() {
  if (m_provider) m_provider->ShowAchievementsUI();
}

void Social::ShowLeaderboardUI() {
  if (m_provider) m_provider->ShowLeaderboardUI();
}

// --- What the provider knows

void Social::RequestAchievementsAndLeaderboards() {
  rt::Ref<Social> me = this;
  std::vector<std::string> ids;
  for (const auto& entry : m_achievements) ids.push_back(entry.first);
  m_provider->LoadAchievements(ids, [me](const std::vector<IAchievement>& loaded, const std::string& error) {
    if (me) me->OnAchievementsLoaded(loaded, error);
  });
  for (const std::shared_ptr<Leaderboard>& record : GetLeaderboards())
    m_provider->LoadLeaderboard(record->gameID, [me, record](const ILeaderboard* entry, const std::string& error) {
      if (me) me->OnLeaderboardLoaded(*record, entry, error);
    });
}

void Social::OnAchievementsLoaded(const std::vector<IAchievement>& loaded, const std::string& error) {
  if (!error.empty()) return LOG::Error(error);
  for (const IAchievement& theirs : loaded) {
    Achievement* record = GetAchivementInt(theirs.gameID);
    if (!record) continue;
    record->percentCompleted = std::max(record->percentCompleted, theirs.percentCompleted);
    record->currentValue = std::max(record->currentValue, theirs.currentValue);
    if (!theirs.title.empty()) record->title = theirs.title;
    if (!theirs.description.empty()) record->description = theirs.description;
  }
  m_hasAchievements = true;
}

void Social::OnLeaderboardLoaded(Leaderboard& record, const ILeaderboard* entry, const std::string& error) {
  m_hasLeaderboards = true;
  if (!entry || !error.empty() || entry->gameID != record.gameID || entry->userID != m_provider->profile().id) return;
  record.SetServerValue(entry->value);
  record.platformSpecificID = entry->platformSpecificID;
  if (!record.uploaded) SetLeaderboardScore(record.gameID, record.value);
}

// --- Progress

void Social::AddAchievementProgress(std::string_view id, float progress) {
  Achievement* record = GetAchivementInt(id);
  if (!record || !(progress > 0)) return;
  record->currentValue += progress;
  if (!record->achieved() && record->value > 0) {
    record->percentCompleted += double(progress) * 100 / record->value;
    record->percentCompleted = record->percentCompletedProvider();
  }
  Submit(*record);
}

void Social::ChangeSteps(std::string_view id, double steps) {
  Achievement* record = GetAchivementInt(id);
  if (!record || !(record->value > 0)) return;
  record->currentValue = std::max(record->currentValue + steps, 0.0);
  record->percentCompleted = std::min(record->currentValue * 100 / record->value, 100.0);
}

void Social::Submit(const Achievement& record) {
  if (record.value != 0) m_achievementSubmissions.push_back(&record);
}

void Social::SetLeaderboardScore(std::string_view id, std::int64_t score) {
  auto* record = m_leaderboards.Get(id);
  if (!record || score < 1) return;
  (*record)->SetValue(score);
  m_leaderboardSubmissions.emplace_back(*record, score);
}

void Social::SendScore(const std::shared_ptr<Leaderboard>& record, std::int64_t score) {
  m_provider->SubmitLeaderboard(record->gameID, score, [record, score](const std::string& error) {
    if (!error.empty()) LOG::Error("SetLeaderboardScore: " + error);
    else if (score == record->value) record->SetUploaded();
  });
}

Social::Achievement* Social::GetAchivementInt(std::string_view id) const {
  return Find(m_achievements, id);
}

std::vector<std::shared_ptr<Social::Achievement>> Social::GetAchivements() const {
  return AllOf(m_achievements);
}

const Social::Leaderboard* Social::GetLeaderboard(std::string_view leaderboardID) const {
  return Find(m_leaderboards, leaderboardID);
}

std::vector<std::shared_ptr<Social::Leaderboard>> Social::GetLeaderboards() const {
  return AllOf(m_leaderboards);
}

}  // namespace vald::social
