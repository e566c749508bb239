#pragma once

/// What operations answer besides 0 for success and negative numbers for failures.
namespace Dunex::Engine::Status {

inline constexpr int kNothingFound = 1;  ///< no catalogue has what the question is about
inline constexpr int kNotImportable = 1;
/// What a legacy catalogue lacks.
inline constexpr int kNoClass = 1, kNoField = 2, kNoSet = 3, kNoMessage = 4;
inline constexpr int kNoText = 22;           ///< or no message in it
inline constexpr int kCatalogueExists = 24;  ///< nothing was imported
inline constexpr int kNotValidated = 32;

inline constexpr int kNoTree = 20001;   ///< the text cannot be read, or nobody knows its message
inline constexpr int kNotRead = 20002;  ///< the text has errors, or nobody knows its message
inline constexpr int kOnlyWarnings = 20003;
inline constexpr int kRequiredValueMissing = 20004;
inline constexpr int kNotIdentified = 20005;
inline constexpr int kSeveralCandidates = 20006;
inline constexpr int kStoppedByHost = 20008;

inline constexpr int kInvalid = 20010;  ///< the text can be read, and its message is not right

inline constexpr int kNothingRead = -5;  ///< the text has neither sets nor errors
inline constexpr int kNoFirstSet = -13;  ///< the message has no row at which a part shall begin
inline constexpr int kNoLastSet = -14;   ///< nor one at which it shall end
inline constexpr int kNoSuchFile = -2;
inline constexpr int kUnwritable = -20014;  ///< a tree with nodes that have no place in what is written
inline constexpr int kDoesNotFit = -20019;  ///< the message its definition, or the definition itself
inline constexpr int kCannotReformat = -20021;
inline constexpr int kBinaryMessageFailed = -20022;
inline constexpr int kNoDefinition = -20099;  ///< or no mission file
inline constexpr int kTreeTooDeep = -99001;

inline constexpr int kBeingUpdated = 40057;  ///< thrown: another process updates the standard

}  // namespace Dunex::Engine::Status
