#pragma once

#include <QByteArray>

#include <dxflib/dl_dxf.h>

/// Takes the groups of a drawing into memory, so that it reaches the disk whole or not at all.
class DxfWriter : public DL_WriterA
{
public:
    DxfWriter() : DL_WriterA("", DL_Codes::AC1015) {}

    void dxfReal(int group, double value) const override;
    void dxfInt(int group, int value) const override;
    void dxfHex(int group, int value) const override;
    /// Line breaks, which would end the group, become blanks.
    void dxfString(int group, const char* value) const override;
    void dxfString(int group, const std::string& value) const override { dxfString(group, value.c_str()); }

    /// The whole file. Its head names a handle that nothing has yet.
    QByteArray finish();

private:
    void begin(int group) const;

    mutable QByteArray bytes;
};
