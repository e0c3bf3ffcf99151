#include "support/base/protected_text.h"

#include <memory>

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <QTemporaryFile>

#include "support/base/files.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int keySize = 32, nonceSize = 12, tagSize = 16;

/// This user's key; made when there is none. Empty when there is one that can't be read: without it every
/// stored text would be lost.
QByteArray readKey()
{
    const QString path = Folders::settings() + "/user.key"_L1;
    const auto stored = readFile(path);
    if (stored && stored->size() == keySize)
        return *stored;
    if (stored)
        putAside(path);
    else if (QFile::exists(path))
        return {};

    QByteArray key(keySize, 0);
    if (RAND_bytes(reinterpret_cast<uchar*>(key.data()), keySize) != 1)
        return {};
    QTemporaryFile file(path); // only this user may read it, from the beginning
    if (!file.open() || file.write(key) != keySize || !file.flush())
        return {};
    if (!file.rename(path))
        return {};
    file.setAutoRemove(false);
    return key;
}

using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

/// AES-256-GCM in either direction, ready for the text.
Cipher begin(const QByteArray& key, const uchar* nonce, bool encrypt)
{
    Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    if (key.isEmpty() ||
        EVP_CipherInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr,
                          reinterpret_cast<const uchar*>(key.constData()), nonce, encrypt) != 1)
        cipher.reset();
    return cipher;
}
} // namespace

std::optional<QString> ProtectText(const QString& text)
{
    // Nonce, encrypted text, tag.
    const QByteArray plain = text.toUtf8();
    QByteArray sealed(nonceSize + plain.size() + tagSize, 0);
    auto bytes = reinterpret_cast<uchar*>(sealed.data());
    if (RAND_bytes(bytes, nonceSize) != 1)
        return {};
    const Cipher cipher = begin(readKey(), bytes, true);
    int length = 0;
    if (!cipher ||
        EVP_CipherUpdate(cipher.get(), bytes + nonceSize, &length,
                         reinterpret_cast<const uchar*>(plain.constData()), int(plain.size())) != 1 ||
        EVP_CipherFinal_ex(cipher.get(), bytes + nonceSize + length, &length) != 1 ||
        EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, tagSize, bytes + nonceSize + plain.size()) !=
            1)
        return {};
    return QString::fromLatin1(sealed.toBase64());
}

std::optional<QString> UnprotectText(const QString& protectedText)
{
    const auto decoded =
        QByteArray::fromBase64Encoding(protectedText.toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    QByteArray sealed = decoded ? *decoded : QByteArray();
    const qsizetype size = sealed.size() - nonceSize - tagSize;
    if (size < 0)
        return {};
    auto bytes = reinterpret_cast<uchar*>(sealed.data());
    const Cipher cipher = begin(readKey(), bytes, false);
    QByteArray plain(size, 0);
    auto out = reinterpret_cast<uchar*>(plain.data());
    int length = 0;
    if (!cipher || EVP_CipherUpdate(cipher.get(), out, &length, bytes + nonceSize, int(size)) != 1 ||
        EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, tagSize, bytes + nonceSize + size) != 1 ||
        EVP_CipherFinal_ex(cipher.get(), out + length, &length) != 1)
        return {};
    return QString::fromUtf8(plain);
}
