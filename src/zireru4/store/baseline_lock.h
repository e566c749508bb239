#pragma once

#include <chrono>
#include <memory>

#include <boost/filesystem/path.hpp>

// Who may do what with a baseline folder.
//
// Two rights lie in one lock file: to update the baseline, which one process has at a time, and to use it,
// which any number share. Whoever wants to remove or rebuild the folder needs both alone. An account that may
// not write the file can use the baseline, and nothing else.

namespace Zireru4 {

/// This process has it until the last copy goes.
using BaselineRight = std::shared_ptr<const void>;

constexpr std::chrono::seconds kBaselinePatience(5);

/// Joins an update that this process has begun. Waits for other processes; then Dunex::Engine::Exception
/// 40057.
[[nodiscard]] BaselineRight RightToUpdate(const boost::filesystem::path& baselineFolder,
                                          std::chrono::milliseconds patience = kBaselinePatience);
/// Waits in the same way for who removes or rebuilds the baseline.
[[nodiscard]] BaselineRight RightToUse(const boost::filesystem::path& baselineFolder);
/// Null when somebody uses or updates the baseline, here or elsewhere.
[[nodiscard]] BaselineRight RightToBeAlone(const boost::filesystem::path& baselineFolder,
                                           std::chrono::milliseconds patience = {});

/// Whether this account may write the baseline and take the rights for it.
bool MayChange(const boost::filesystem::path& baselineFolder);

/// ".locks", beside the schema folder, holds one for each baseline folder.
boost::filesystem::path LockFileOf(const boost::filesystem::path& baselineFolder);

}  // namespace Zireru4
