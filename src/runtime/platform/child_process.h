#pragma once

#include <string>
#include <vector>

#include <boost/filesystem/path.hpp>

/// Runs a program, without a shell, and waits for its end. Answers its exit status; 128 and the signal for
/// one that was killed. Throws ZOLT::Exception when it cannot be started.
int RunProgram(const boost::filesystem::path& program, const std::vector<std::string>& arguments);
