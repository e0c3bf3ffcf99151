// Writes a header with the first letter of the Mandarin reading of each character from U+4E00 to U+9FA5.
//   write_pinyin HEADER

#include <cstdio>
#include <fstream>
#include <map>
#include <memory>
#include <string>

#include <unicode/translit.h>

int main(int, char** argv)
{
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<icu::Transliterator> reading(
        icu::Transliterator::createInstance("Han-Latin; Latin-ASCII; Lower", UTRANS_FORWARD, error));
    if (U_FAILURE(error)) {
        std::fprintf(stderr, "No readings: %s\n", u_errorName(error));
        return 1;
    }

    // Characters that ICU has no reading for, old units of measure for the most part, and one that is
    // searched by another reading than its own.
    const std::map<UChar32, char> byHand = {
        {0x4E06, 'n'}, {0x5159, 's'}, {0x5161, 'b'}, {0x55E7, 'j'}, {0x685B, 'k'}, {0x70EA, 'g'},
        {0x74E7, 's'}, {0x74F0, 'f'}, {0x74F1, 'm'}, {0x74FC, 'l'}, {0x7505, 'l'},
    };

    std::string letters;
    for (UChar32 character = 0x4E00; character <= 0x9FA5; ++character) {
        if (const auto known = byHand.find(character); known != byHand.end()) {
            letters += known->second;
            continue;
        }
        icu::UnicodeString text(character);
        reading->transliterate(text);
        if (text.isEmpty() || text[0] < 'a' || text[0] > 'z') {
            std::fprintf(stderr, "No reading for U+%04X\n", unsigned(character));
            return 1;
        }
        letters += char(text[0]);
    }

    std::ofstream header(argv[1]);
    header << "// From U+4E00 on\ninline constexpr char pinyinLetters[] =\n";
    for (size_t from = 0; from < letters.size(); from += 100)
        header << "    \"" << letters.substr(from, 100) << "\"\n";
    header << "    ;\n";
    return header.flush() ? 0 : 1;
}
