# Shared by ./run and ./test, sourced from the tree's root: the packages, then the build.

top=$PWD

# install_packages LIST…: asks for root only when something is missing and we are not root.
install_packages() {
    local missing root=()
    missing=$(comm -23 <(sort "$@") <(dpkg-query -W -f '${Package} ${db:Status-Status}\n' | sed -n 's/ installed$//p' | sort))
    [ -n "$missing" ] || return 0
    [ "$(id -u)" = 0 ] || root=(sudo)
    echo "Installing:" $missing
    "${root[@]}" apt-get update -qq
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qq -y --no-install-recommends $missing
}

# build TARGET [CMAKE OPTIONS…]
build() {
    cmake --preset default "${@:2}" >/dev/null
    cmake --build build --target "$1"
}
