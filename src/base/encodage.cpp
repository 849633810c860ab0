/*
 * Finds out how a text was encoded and gives it back as UTF-8. The tries go from the surest sign
 * to the weakest: a UTF-16 mark, then valid UTF-8, then the Windows table, which accepts any bytes
 * and so must come last.
 */
#include "base/encodage.h"

#include "base/textes.h"

#include <utf8proc.h>
#include <optional>

namespace encodage {

namespace {

bool est_utf8(std::string_view texte) {
    for (std::size_t i = 0; i < texte.size();) {
        if (static_cast<unsigned char>(texte[i]) < 0x80) {
            ++i;
            continue;
        }
        utf8proc_int32_t point = 0;
        const auto n = utf8proc_iterate(reinterpret_cast<const utf8proc_uint8_t*>(texte.data()) + i,
                                        static_cast<utf8proc_ssize_t>(texte.size() - i), &point);
        // The library answers a malformed sequence with a negative number, and one bad sequence is
        // enough to refuse the whole text.
        if (n < 1) return false;
        i += static_cast<std::size_t>(n);
    }
    return true;
}

std::string depuis_windows(std::string_view octets) {
    constexpr char32_t HAUTS[] = U"€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ";
    std::u32string points;
    // Outside 0x80 to 0x9F a byte is its own code point; inside, the table gives it, so 0x80
    // becomes the euro sign.
    for (const unsigned char c : octets) points += c >= 0x80 && c < 0xA0 ? HAUTS[c - 0x80] : char32_t{c};
    return ::en_utf8(points);
}

std::optional<std::string> depuis_utf16(std::string_view octets) {
    const bool petit = octets.starts_with("\xFF\xFE");
    if (!petit && !octets.starts_with("\xFE\xFF")) return {};
    std::u32string points;
    for (std::size_t i = 2; i + 1 < octets.size(); i += 2) {
        const auto un = static_cast<unsigned char>(octets[i]), autre = static_cast<unsigned char>(octets[i + 1]);
        const char32_t unite = petit ? un + 256u * autre : 256u * un + autre;
        // A low surrogate joins the high one kept just before it: D83D then DE00 gives 10000 +
        // F400 + 200 = 1F600, in hexadecimal.
        if (unite >= 0xDC00 && unite < 0xE000 && !points.empty() && points.back() >= 0xD800 && points.back() < 0xDC00)
            points.back() = 0x10000 + ((points.back() - 0xD800) << 10) + (unite - 0xDC00);
        else
            points += unite;
    }
    return ::en_utf8(points);
}

}  // namespace

std::string en_utf8(std::string octets) {
    if (auto texte = depuis_utf16(octets)) return *texte;
    if (octets.starts_with("\xEF\xBB\xBF")) octets.erase(0, 3);
    return est_utf8(octets) ? octets : depuis_windows(octets);
}

}  // namespace encodage
