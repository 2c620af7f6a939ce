# For scripts of root with mounts of their own (unshare --mount), which want another Debian than the machine's.

make_system() {  # SUITE FOLDER
  apt-get update -qq
  DEBIAN_FRONTEND=noninteractive apt-get install -qq -y --no-install-recommends debootstrap debian-archive-keyring > /dev/null
  rm -rf "$2.new"; mkdir -p "$2.new"
  local parts=main
  ! grep -qs ubuntu-archive-keyring "/usr/share/debootstrap/scripts/$1" || parts+=,universe
  debootstrap --variant=minbase --components="$parts" --include=ca-certificates,apt-utils "$1" "$2.new" > "$2.log" ||
    { tail "$2.log" >&2; return 1; }
  echo force-unsafe-io > "$2.new/etc/dpkg/dpkg.cfg.d/quick"  # or it waits for the disk a thousand times
  echo "127.0.0.1 localhost" > "$2.new/etc/hosts"  # an installer would write it
  if [ -d /usr/local/share/ca-certificates ]; then  # a company's, which its network may want
    cp -rL /usr/local/share/ca-certificates "$2.new/usr/local/share/"
    chroot "$2.new" update-ca-certificates > /dev/null 2>&1
  fi
  mv "$2.new" "$2"
}

# From here on the script runs in that system, which sees these folders of the machine, too.
enter_system() {  # FOLDER PLACE...
  local root=$1 place; shift
  cp -L /etc/resolv.conf "$root/etc/"
  mount --bind "$root" "$root"
  for place in /proc /sys /dev "$@"; do mkdir -p "$root$place"; mount --rbind "$place" "$root$place"; done
  # Not by chroot: within that, nobody may make the namespaces that keep tests apart
  cd "$root"; mkdir -p old; pivot_root . old; cd /; umount -l /old
}
