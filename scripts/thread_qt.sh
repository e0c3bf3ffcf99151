#!/usr/bin/env bash
# Builds this system's Qt Core with the thread sanitizer into build/thread-qt, once, for the preset "thread": the sanitizer
# sees none of the locks of an ordinary one, and tells of races where there are none.
# Needs a deb-src line in apt's sources, or the unpacked source of qt6-base in build/thread-qt.
set -euo pipefail
cd "$(dirname "$0")/.."
mkdir -p build/thread-qt
cd build/thread-qt
compgen -G "qt6-base-*/" > /dev/null || apt-get source qt6-base
library=/usr/lib/$(dpkg-architecture -qDEB_HOST_MULTIARCH)
cmake -G Ninja -S "$(echo "$PWD"/qt6-base-*/)" -B core -DCMAKE_BUILD_TYPE=None \
    -DCMAKE_CXX_FLAGS="-O1 -g1 -fno-omit-frame-pointer -fsanitize=thread" -DCMAKE_C_FLAGS="-O1 -g1 -fsanitize=thread" \
    -DQT_HOST_PATH=/usr -DQT_HOST_PATH_CMAKE_DIR="$library/cmake" -DQT_FORCE_FIND_TOOLS=ON \
    -DFEATURE_forkfd_pidfd=OFF -DFEATURE_mimetype_database=OFF -DFEATURE_glib=ON -DFEATURE_icu=ON \
    -DFEATURE_{gui,network,sql,xml,dbus,testlib,concurrent}=OFF -DQT_BUILD_{TESTS,EXAMPLES}=OFF
cmake --build core --target Core
# It looks for these beside itself.
ln -sfn "$library/qt6/plugins" core/plugins
ln -sfn /usr/share/qt6/translations core/translations
