#pragma once

#include <vector>

#include <QStringList>

#include "program/state/editions.h"
#include "support/records/car_pin.h"

/// Words that name the values of a vehicle's remark, in every language of the program: a remark is written by
/// people, whatever language this operator has chosen.
struct RemarkKeys
{
    QStringList driver;
    QStringList telephone;
    QStringList plate;

    static RemarkKeys of(const std::vector<EditionLanguageEntry>& languages);
};

/// Takes the values of a remark (lines of a key, a colon and a value) over into a vehicle's description.
void readRemark(const QString& remark, const RemarkKeys& keys, GIS_CAR_BASE& vehicle);
