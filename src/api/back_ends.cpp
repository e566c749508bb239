/*
 * Loads the configuration, opens the log and creates the two back-ends that the dispatcher works
 * with.
 */
#include "api/back_end/back_ends.h"

#include "legacy/back_end/legacy_back_end.h"
#include "runtime/configuration.h"
#include "runtime/log.h"
#include "zireru4/back_end/zireru4_back_end.h"

namespace Dunex::Engine {

BackEnds CreateBackEnds() {
    LoadConfiguration();
    Config& config = GetConfiguration();
    // The log's path and limits come from the configuration, which must be loaded by now.
    Log_Init("Dunex Engine", GetConfigPath(config, ConfigKeys::kLogFile, "").c_str(),
             static_cast<unsigned>(GetConfigInt(config, ConfigKeys::kLogFileMaxSize, 5000000)),
             GetConfigInt(config, ConfigKeys::kLogFileMaxNumber, 5));
    return {std::make_shared<LegacyBackEnd>(), std::make_shared<Zireru4BackEnd>()};
}

}  // namespace Dunex::Engine
