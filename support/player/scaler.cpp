/*
 * Cuts a rectangle out of a decoded picture and turns it into a 32-bit image of the wanted size in
 * one swscale pass. The cropping is done on a second reference to the frame, so the caller's
 * picture keeps its own borders. The swscale context outlives the call and is replaced when sizes,
 * pixel format, colours or range differ from those it was made for.
 */
#include "support/player/scaler.h"

extern "C" {
#include <libswscale/swscale.h>
}

namespace {
/// Cameras that don't name their colours use those of television: the old ones, or from 720 lines the new.
int coloursOf(const AVFrame& picture)
{
    if (picture.colorspace != AVCOL_SPC_UNSPECIFIED)
        return picture.colorspace;
    return picture.height >= 720 ? SWS_CS_ITU709 : SWS_CS_ITU601;
}
} // namespace

Scaler::~Scaler()
{
    sws_freeContext(context);
}

QImage Scaler::scale(const AVFrame& picture, QRect part, QSize size, QImage spare)
{
    QImage image = std::move(spare);
    // Writing to pixels that another QImage shares would first copy them. An empty size gives a
    // null image, which ends the call below.
    if (image.size() != size || !image.isDetached())
        image = QImage(size, QImage::Format_RGB32);
    AVFrame* source = image.isNull() ? nullptr : av_frame_clone(&picture);
    if (!source)
        return {};
    source->crop_left = size_t(part.x());
    source->crop_top = size_t(part.y());
    source->crop_right = size_t(picture.width - part.x() - part.width());
    source->crop_bottom = size_t(picture.height - part.y() - part.height());
    // Unaligned cropping starts at exactly the wanted column; otherwise the left edge could be
    // moved to an aligned address.
    av_frame_apply_cropping(source, AV_FRAME_CROP_UNALIGNED);

    prepare({part.size(), size, source->format, coloursOf(*source),
             source->color_range == AVCOL_RANGE_JPEG || source->format == AV_PIX_FMT_YUVJ420P});
    uint8_t* const pixels = image.bits();
    const int lineSize = int(image.bytesPerLine());
    const bool done = context && sws_scale(context, source->data, source->linesize, 0, source->height,
                                           &pixels, &lineSize) == size.height();
    av_frame_free(&source);
    return done ? image : QImage();
}

void Scaler::prepare(const Conversion& wanted)
{
    // A context that could not be made is tried again at the next call.
    if (context && conversion == wanted)
        return;
    sws_freeContext(context);
    conversion = wanted;
    context = sws_getContext(wanted.from.width(), wanted.from.height(), AVPixelFormat(wanted.format),
                             wanted.to.width(), wanted.to.height(), AV_PIX_FMT_BGRA, SWS_BILINEAR, nullptr,
                             nullptr, nullptr);
    if (context) {
        // The output has full range. Brightness 0 and 1 << 16, which is 1.0 in 16.16 fixed point,
        // leave the picture unchanged.
        sws_setColorspaceDetails(context, sws_getCoefficients(wanted.colours), wanted.fullRange,
                                 sws_getCoefficients(SWS_CS_DEFAULT), 1, 0, 1 << 16, 1 << 16);
    }
}
