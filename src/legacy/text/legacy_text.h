#pragma once

#include <string_view>

// Small rules of legacy message processing that differ from what one would expect of them.

/// Without white space at the end. A text of white space alone keeps its first character.
std::string_view Mtf_Get_Back_Striped_String(std::string_view text);

/// The same, but a text of white space alone that begins with a blank becomes empty.
std::string_view Mtf_Strip_Trailing_Blanks(std::string_view text);

/// True for the sets that end a message of their class, whatever its definition says: "DECL" and "ENDAT".
bool Mtf_Is_Decl_Or_Endat_Set(int classType, std::string_view setId);
