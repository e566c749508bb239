#include "zireru4/message/processing.h"
#include "zireru4/message/validator.h"

namespace Zireru4 {

bool validateZireru4Message(const Definition::MessageFormat& format, ErrorHandler::IErrorHandler&,
                            const Dunex::Engine::MtfNode* tree, ValidationErrors& errors, const PhraseTable&,
                            const ValidationOptions& options, NodeLocations* locations) {
    MtfValidator validator(format, options.reportEmptyRequiredFields);
    validator.SetNodeLocations(locations);
    return validator.Validate(tree, errors, options.first, options.last);
}

}  // namespace Zireru4
