# Shared by ./run and ./test: brings the missing packages, configures and builds. Meant to be sourced.

cd "$(dirname "$(readlink -f "${BASH_SOURCE[0]}")")" || exit 1

install_packages() {
    local missing=()
    local package
    while read -r package; do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q '^install ok installed$' || missing+=("$package")
    done < packages.txt
    [ ${#missing[@]} -eq 0 ] && return
    if [ "$(id -u)" -ne 0 ]; then
        echo "Missing packages: ${missing[*]}. Install them as root: apt-get install ${missing[*]}" >&2
        exit 1
    fi
    local log
    log=$(mktemp)
    if ! { apt-get update && DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends "${missing[@]}"; } > "$log" 2>&1; then
        tail -n 5 "$log" >&2
        echo "Could not install: ${missing[*]}. The full output is in $log." >&2
        exit 1
    fi
    rm -f "$log"
}

# Arguments: the preset, then the targets (all when none is named).
build() {
    local preset=$1
    shift
    [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset" > /dev/null || exit 1
    cmake --build --preset "$preset" ${1:+--target "$@"} || exit 1
}
