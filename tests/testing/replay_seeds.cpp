// Runs a fuzz entry without a fuzzer: every seed file whole, cut at each length and with each byte altered.
// With clang, the same entry links against libFuzzer instead of this file.

#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <vector>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

int main(int, char** argv)
{
    const std::filesystem::path program(argv[0]);
    const auto seeds = std::filesystem::path("seeds") / program.filename().string().substr(5); // fuzz_NAME
    int count = 0;
    for (const auto& entry : std::filesystem::directory_iterator(seeds)) {
        std::ifstream file(entry.path(), std::ios::binary);
        const std::vector<char> bytes{std::istreambuf_iterator<char>(file), {}};
        const std::vector<uint8_t> seed(bytes.begin(), bytes.end());
        LLVMFuzzerTestOneInput(seed.data(), seed.size());
        // Long seeds are altered at some 2,000 places spread over them.
        const size_t step = seed.size() / 2000 + 1;
        for (size_t i = 0; i < seed.size(); i += step) {
            const std::vector<uint8_t> cut(seed.begin(), seed.begin() + std::ptrdiff_t(i));
            LLVMFuzzerTestOneInput(cut.data(), cut.size());
            for (const uint8_t value :
                 {uint8_t(0), uint8_t(0xFF), uint8_t(seed[i] ^ 0x80), uint8_t(seed[i] + 1)}) {
                std::vector<uint8_t> altered = seed;
                altered[i] = value;
                LLVMFuzzerTestOneInput(altered.data(), altered.size());
            }
        }
        ++count;
    }
    std::printf("%d seeds\n", count);
    return count ? 0 : 1;
}
