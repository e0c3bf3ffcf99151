#pragma once

#include <QImage>
#include <QRect>

extern "C" {
#include <libavutil/frame.h>
}

struct SwsContext;

/// Makes images of decoded pictures, in one pass from the camera's colours and size.
class Scaler
{
public:
    Scaler() = default;
    ~Scaler();
    Scaler(const Scaler&) = delete;
    Scaler& operator=(const Scaler&) = delete;

    /// A part of the picture, inside it and in its own pixels, in the given size. It is drawn into the spare
    /// image if that has the size and nobody else holds it. Null when memory is short.
    QImage scale(const AVFrame& picture, QRect part, QSize size, QImage spare = {});

private:
    /// What the context was made for.
    struct Conversion
    {
        QSize from;
        QSize to;
        int format = -1;
        int colours = 0;
        bool fullRange = false;

        bool operator==(const Conversion&) const = default;
    };
    void prepare(const Conversion& wanted);

    SwsContext* context = nullptr;
    Conversion conversion;
};
