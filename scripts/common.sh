# Sourced by ./run and ./test: installs what is missing, configures and builds.

top=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

# The folders from the ground up. Those on one floor don't know each other.
floors=(core settings machine "expr geometry imaging" interpreter motion devices "converters sound view3d" app ui automation startup)

install_packages()
{
    local missing=() package
    for package in $(cat "$top/scripts/packages.txt"); do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return 0

    local root=()
    [ "$(id -u)" -eq 0 ] || root=(sudo)
    echo "Installing with apt: ${missing[*]}"
    "${root[@]}" apt-get update -qq &&
    DEBIAN_FRONTEND=noninteractive "${root[@]}" apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
}

# build FOLDER [cmake options...] -- [targets...]
build()
{
    local folder=$top/$1 options=()
    shift
    while [ $# -gt 0 ] && [ "$1" != -- ]; do options+=("$1"); shift; done
    [ "${1:-}" = -- ] && shift
    [ -f "$folder/build.ninja" ] || cmake -S "$top" -B "$folder" -G Ninja "${options[@]}" || return 1
    cmake --build "$folder" ${JOBS:+-j "$JOBS"} ${1:+--target "$@"}
}
