# Every outside library, found once.

find_package(Qt6 6.4 REQUIRED COMPONENTS Core Gui Widgets Network Multimedia Test)
# Folders of one checkout in every command line would keep the compiler's cache from serving others.
get_target_property(test_definitions Qt6::Test INTERFACE_COMPILE_DEFINITIONS)
list(FILTER test_definitions EXCLUDE REGEX "QT_TESTCASE_(BUILD|SOURCE)DIR")
set_target_properties(Qt6::Test PROPERTIES INTERFACE_COMPILE_DEFINITIONS "${test_definitions}")
find_package(PROJ 9 REQUIRED CONFIG)
find_package(SQLite3 REQUIRED)
find_package(PostgreSQL REQUIRED)
find_package(ODBC REQUIRED)
find_package(GDAL REQUIRED CONFIG)
find_package(OpenSSL REQUIRED)
find_package(CURL REQUIRED)
find_package(ICU REQUIRED COMPONENTS uc i18n)
find_package(LibXml2 REQUIRED)
find_package(jsoncpp REQUIRED)
find_package(ZLIB REQUIRED)

find_package(PkgConfig REQUIRED)
pkg_check_modules(FreeType REQUIRED IMPORTED_TARGET freetype2)
pkg_check_modules(Fontconfig REQUIRED IMPORTED_TARGET fontconfig)
pkg_check_modules(TinyXML REQUIRED IMPORTED_TARGET tinyxml)
pkg_check_modules(DxfLib REQUIRED IMPORTED_TARGET dxflib)
pkg_check_modules(XlsxWriter REQUIRED IMPORTED_TARGET xlsxwriter)
pkg_check_modules(SpatiaLite REQUIRED IMPORTED_TARGET spatialite)
pkg_check_modules(FFmpeg REQUIRED IMPORTED_TARGET libavformat libavcodec libswscale libswresample libavutil)

# AGG's own package file leaves the font engine out.
add_library(agg INTERFACE)
target_link_libraries(agg INTERFACE aggfontfreetype_pic agg_pic PkgConfig::FreeType)
