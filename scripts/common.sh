# Sourced by ./run and ./test: installs what is missing, configures and builds.

top=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

# The folders from the ground up. Those on one floor don't know each other.
floors=(core settings machine "expr geometry imaging" interpreter motion devices "converters sound view3d" app ui automation startup)

# as_root COMMANDS: runs them by sh. A user without sudo is asked for root's password.
as_root()
{
    if [ "$(id -u)" -eq 0 ]; then
        sh -c "$1"
    elif command -v sudo >/dev/null && sudo true; then
        sudo sh -c "$1"
    else
        echo "The password of root:"
        su - -c "$1"
    fi
}

install_packages()
{
    local missing=() package
    for package in $(cat "$top/scripts/packages.txt"); do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return 0

    echo "Installing with apt: ${missing[*]}"
    as_root "
        apt-get update -qq &&
        DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends ${missing[*]} >/dev/null || exit 1

        mkdir -p /etc/udev/rules.d
        cat >/etc/udev/rules.d/70-xelto.rules <<'END'
$(cat "$top/scripts/70-xelto.rules")
END
        udevadm control --reload
        udevadm trigger --subsystem-match=usb --subsystem-match=hidraw
        true # where no udev runs, there are no devices either"
}

# build FOLDER [cmake options...] -- [targets...]
build()
{
    local folder=$top/$1 options=() configured jobs
    shift
    while [ $# -gt 0 ] && [ "$1" != -- ]; do options+=("$1"); shift; done
    [ "${1:-}" = -- ] && shift

    # A build folder is configured anew after it was renamed or copied, and after an upgrade of Debian: then CMakeFiles has no
    # folder with the version of the new cmake as its name.
    configured=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt" 2>/dev/null)
    [ -f "$folder/build.ninja" ] && [ "$configured" -ef "$top" ] &&
        [ -d "$folder/CMakeFiles/$(cmake --version | sed -n 's/^cmake version //p')" ] ||
        cmake --fresh -S "$top" -B "$folder" -G Ninja "${options[@]}" || return 1

    # As many compilers as the memory has room for: one takes 0.3 to 1.2 GB.
    jobs=$(awk -v most="$(nproc)" '/^MemAvailable/ { jobs = int($2 / 700000) + 1; print jobs < most ? jobs : most }' /proc/meminfo)
    cmake --build "$folder" -j "${JOBS:-$jobs}" ${1:+--target "$@"}
}
