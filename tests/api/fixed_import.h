#pragma once

#include <utility>

#include "api/back_end/back_end.h"

namespace Dunex::Engine {

/// An import that answers the same for each file.
class FixedImport final : public Import {
public:
    explicit FixedImport(int status, CatalogueList brought = {})
        : status_(status), brought_(std::move(brought)) {}

    int Add(const boost::filesystem::path&) override { return status_; }
    CatalogueList Finish() override { return brought_; }

private:
    const int status_;
    const CatalogueList brought_;
};

}  // namespace Dunex::Engine
