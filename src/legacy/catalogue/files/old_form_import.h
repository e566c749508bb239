#pragma once

#include <boost/filesystem/path.hpp>

#include "legacy/catalogue/mission/old_form.h"

namespace Legacy {

/// Mission files from before there were versions are read by a program of the site alone: "bin/ZoltLoad"
/// below the folder that the setting "Shared/ZOLTHome" names. It gets them in `folder`, where it leaves a
/// versioned mission file in backup/, or a store that this engine can open. Throws when it fails.
void RunLoader(const Mission::OldForm& mission, const boost::filesystem::path& folder, bool available);

}  // namespace Legacy
