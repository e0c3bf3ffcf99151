#pragma once

#include "support/precompiled/core.h"

#include <QApplication>
#include <QBoxLayout>
#include <QDialog>
#include <QImage>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QWidget>
