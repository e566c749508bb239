#include <dunex/exception.h>

#include <utility>

#include "runtime/log.h"

namespace Dunex::Engine {

Exception::Exception(int errorCode, std::string functionName, int engineStatus, std::string place)
    : errorIn(std::move(place)), function(std::move(functionName)), status(engineStatus), code(errorCode) {
    if (errorIn.empty()) {
        Log_Write("Error in Dunex Engine while calling: %s, status returned: %d", function.c_str(), status);
    } else {
        Log_Write("Error in Dunex Engine while calling: %s, status returned: %d, error in: %s",
                  function.c_str(), status, errorIn.c_str());
    }
}

const char* Exception::what() const noexcept {
    return errorIn.c_str();
}

}  // namespace Dunex::Engine
