#pragma once

/// What operations answer besides 0 for success and negative numbers for failures.
namespace Dunex::Engine::Status {

inline constexpr int kNotImportable = 1;
inline constexpr int kNoText = 22;
inline constexpr int kCatalogueExists = 24;  ///< nothing was imported
inline constexpr int kNotValidated = 32;

inline constexpr int kNoTree = 20001;  ///< the text cannot be read, or nobody knows its message
inline constexpr int kOnlyWarnings = 20003;
inline constexpr int kRequiredValueMissing = 20004;
inline constexpr int kNotIdentified = 20005;
inline constexpr int kSeveralCandidates = 20006;
inline constexpr int kStoppedByHost = 20008;

inline constexpr int kBinaryMessageFailed = -20022;

}  // namespace Dunex::Engine::Status
