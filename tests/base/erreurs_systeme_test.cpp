/*
 * Checks, on Windows alone, that an error code of the C library is put into the same words as the
 * Windows system error that means the same.
 */
#include "base/erreurs_systeme.h"

#include <gtest/gtest.h>

#ifdef _WIN32
#include <windows.h>

TEST(ErreursSysteme, ce_que_c_refuse_a_les_mots_de_windows) {
    const auto en_windows = [](int numero) { return en_mots({numero, std::system_category()}); };
    EXPECT_EQ(en_mots(std::make_error_code(std::errc::permission_denied)), en_windows(ERROR_ACCESS_DENIED));
    EXPECT_EQ(en_mots(std::make_error_code(std::errc::no_space_on_device)), en_windows(ERROR_DISK_FULL));
    EXPECT_NE(en_mots(std::make_error_code(std::errc::argument_out_of_domain)), "") << "one that Windows has no number for";
}
#endif
