# Sourced by ./run and ./test: installs the packages that are missing and picks the build type.
# Asks the network for nothing when everything is there.

# install_packages [SECTION]: those of packages.txt, or those before a section.
install_packages() {
    local wanted missing
    wanted=$(sed "${1:+/^# $1/,\$d;}s/#.*//" packages.txt)
    missing=$(for package in $wanted; do
        dpkg-query --show --showformat='${db:Status-Status}' "$package" 2>/dev/null |
            grep -qx installed || echo "$package"
    done)
    # Elsewhere they have other names; CMake tells what it doesn't find.
    [ -z "$missing" ] || ! command -v apt-get >/dev/null && return

    local as_root=()
    if [ "$(id -u)" -ne 0 ]; then
        if ! command -v sudo >/dev/null; then
            echo "These packages are missing; please install them:" $missing >&2
            exit 1
        fi
        as_root=(sudo)
    fi
    echo "Installing" $missing
    "${as_root[@]}" apt-get update -qq
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
        apt-get install -y -qq --no-install-recommends $missing >/dev/null
}

# build PRESET [TARGET...]: one of the presets of CMakePresets.json, and everything by default.
build() {
    local preset=$1
    shift
    [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset" >/dev/null
    cmake --build --preset "$preset" --target "${@:-all}"
}
