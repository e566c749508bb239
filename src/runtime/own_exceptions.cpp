#include "runtime/own_exceptions.h"

#include <stdexcept>

#include <boost/filesystem/exception.hpp>
#include <boost/interprocess/exceptions.hpp>
#include <boost/lexical_cast/bad_lexical_cast.hpp>

#include "runtime/report.h"

void RethrowAsOwn() {
    try {
        throw;
    } catch (const boost::filesystem::filesystem_error& failure) {
        ThrowSystemError(Here(), "Cannot use '" + failure.path1().string() + "'", failure.code().value());
    } catch (const boost::interprocess::interprocess_exception& failure) {
        throw ZOLT::Exception(Here(), failure.what());
    } catch (const boost::bad_lexical_cast& failure) {
        throw ZOLT::Exception(Here(), failure.what());
    } catch (const std::invalid_argument& failure) {  // GMP about a number
        throw ZOLT::Exception(Here(), failure.what());
    }
}
