#pragma once

#include <chrono>
#include <memory>

#include <boost/filesystem/path.hpp>

namespace Zireru4 {

/// The lock of one baseline folder, for all managers of this process.
class BaselineLock {
public:
    static std::shared_ptr<BaselineLock> Of(const boost::filesystem::path& baselineFolder);

    bool BeginUpdate(std::chrono::milliseconds patience);  ///< joins an update that this process has begun
    void EndUpdate();
    void Enter();  ///< "in use"; call it while updating
    void Leave();
    bool TryBeginAlone();  ///< updating, and in use by nobody, here or elsewhere
    void EndAlone();       ///< who has entered meanwhile stays
};

}  // namespace Zireru4
