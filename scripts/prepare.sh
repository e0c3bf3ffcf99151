# Sourced by ./run, ./test and ./tour: installs what is missing and builds a preset.

cd "$(dirname "${BASH_SOURCE[0]}")/.."

# install_packages [FURTHER-LIST]
install_packages() {
    local missing
    missing=$(sort -u packages.txt "$@" | while read -r package; do
        dpkg-query -W -f '${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || echo "$package"
    done)
    [ -n "$missing" ] || return 0
    echo "Installing:" $missing
    local as_root=()
    [ "$(id -u)" = 0 ] || as_root=(sudo)
    "${as_root[@]}" apt-get update -q
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -q -y --no-install-recommends $missing
}

# build PRESET [TARGET...]
build() {
    local preset=$1; shift
    [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset"
    cmake --build --preset "$preset" ${1:+--target "$@"}
}

# on_virtual_display COMMAND...
on_virtual_display() {
    local scale=${QT_SCALE_FACTOR:-1}
    xvfb-run -a -s "-screen 0 $((1920 * scale))x$((1080 * scale))x24" env QT_QPA_PLATFORM=xcb "$@"
}
