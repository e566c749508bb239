#include "runtime/own_exceptions.h"

#include <boost/filesystem/exception.hpp>
#include <boost/interprocess/exceptions.hpp>

#include "runtime/error_source.h"
#include "runtime/source_location.h"

void RethrowAsOwn() {
    try {
        throw;
    } catch (const boost::filesystem::filesystem_error& failure) {
        ThrowSystemError(Here(), "Cannot use '" + failure.path1().string() + "'", failure.code().value());
    } catch (const boost::interprocess::interprocess_exception& failure) {
        throw ZOLT::Exception(Here(), failure.what());
    }
}
