# What scripts find in their folder: each function makes some repositories. Names, dates and hashes are the same in every run.

export GIT_CONFIG_GLOBAL=$here/../support/gitconfig GIT_CONFIG_NOSYSTEM=1
minute=0

# commit FOLDER MESSAGE: all that is in it, each commit one minute after the last.
commit() {
    minute=$((minute + 1))
    export GIT_AUTHOR_DATE="$((1700000000 + 60 * minute)) +0000" GIT_COMMITTER_DATE="$((1700000000 + 60 * minute)) +0000"
    git -C "$1" add --all
    git -C "$1" commit --quiet --allow-empty --message "$2"
}

nothing() { :; }

# "app" with a change of every kind, and "lib" with none.
changes() {
    git init --quiet app
    mkdir -p app/src "app/some folder"
    seq 1 60 >app/src/main.txt
    seq 1 30 >app/src/moved.txt
    echo old >app/removed.txt
    echo text >"app/some folder/ünï 'quoted'.txt"
    commit app "Add everything"
    sed -i -e 's/^10$/ten/' -e 's/^50$/fifty/' app/src/main.txt
    git -C app mv src/moved.txt src/there.txt
    rm app/removed.txt
    echo more >>"app/some folder/ünï 'quoted'.txt"
    echo new >app/new.txt

    git init --quiet lib
    echo library >lib/README.md
    commit lib "Begin the library"
}

# The same, and a Git that only the login shell finds, after a moment.
own_git() {
    changes
    mkdir -p home/tools
    printf '#!/bin/sh\ntouch "%s/used"\nexec /usr/bin/git "$@"\n' "$folder" >home/tools/git
    chmod +x home/tools/git
    for file in .profile .bash_profile .zprofile; do
        printf 'sleep 1\nexport PATH=$HOME/tools:$PATH\ntouch "%s/asked"\n' "$folder" >home/$file
    done
}

# "app" with several changes in each file: of the lines 3, 4, 9 and 12 in "list.txt", which has no newline at its end, and the
# same with CR LF in "dos.txt"; "new.txt" is new.
lines() {
    git init --quiet app
    seq 1 12 | head -c -1 >app/list.txt
    seq 1 12 | sed 's/$/\r/' >app/dos.txt
    commit app "Count to twelve"
    sed -i -e 's/^3/three/' -e 's/^4/four/' -e 's/^9/nine/' -e 's/^12/twelve/' app/*.txt
    printf 'a\nb\nc\n' >app/new.txt
}

# "app" with merged and open branches, a tag and a remote, to which it is one commit ahead and one behind.
history() {
    git init --quiet --bare remote.git
    git init --quiet app
    echo one >app/one.txt
    commit app "First commit"
    git -C app tag v1.0
    git -C app switch --quiet --create feature
    echo two >app/two.txt
    commit app "Work on the feature"
    git -C app switch --quiet main
    echo three >app/three.txt
    commit app "Go on with main"
    git -C app merge --quiet --no-edit feature
    git -C app remote add origin "$PWD/remote.git"
    echo theirs >app/theirs.txt
    commit app "Commit of somebody else"
    git -C app push --quiet --set-upstream origin main
    git -C app reset --quiet --hard HEAD~1
    git -C app branch open
    echo mine >app/mine.txt
    commit app "Commit of mine"
}

# "work" with three repositories, of which "api" has a worktree beside it and "site" a submodule; and "app" with a conflict.
workspace() {
    conflict
    local name
    for name in api site theme; do
        git init --quiet "work/$name"
        mkdir -p "work/$name/src/pages"
        seq 1 20 >"work/$name/src/pages/index.txt"
        echo "$name" >"work/$name/README.md"
        commit "work/$name" "Begin $name"
    done
    git -C work/api worktree add --quiet -b fix ../../api-fix
    git -C work/site -c protocol.file.allow=always submodule --quiet add ../theme vendor/theme 2>/dev/null
    commit work/site "Take the theme in"
    echo more >>work/api/README.md
}

# "app" in the middle of a merge that has stopped at a conflict.
conflict() {
    git init --quiet app
    printf 'above\nbase\nbelow\n' >app/file.txt
    commit app "Base"
    git -C app switch --quiet --create side
    sed -i 's/base/theirs/' app/file.txt
    commit app "Theirs"
    git -C app switch --quiet main
    sed -i 's/base/ours/' app/file.txt
    commit app "Ours"
    git -C app merge --quiet side >/dev/null || true
}

# "app" with a document in Markdown.
document() {
    git init --quiet app
    printf '# Guide\n\nSome **bold** text.\n\n- [ ] task\n\n## Second\n\n| a | b |\n|---|---|\n| c | d |\n' >app/guide.md
    commit app "Write a guide"
}

# "work" with three repositories, the last of which refuses every commit.
group() {
    for name in api site tools; do
        mkdir -p work/$name
        git init --quiet work/$name
        echo 1 >work/$name/list.txt
        commit work/$name "Begin"
        echo 2 >work/$name/list.txt
    done
    printf '#!/bin/sh\necho "No tabs, please" >&2\nexit 1\n' >work/tools/.git/hooks/pre-commit
    chmod +x work/tools/.git/hooks/pre-commit
}

# "app" in the middle of a merge that Git leaves to the user, without a marker in the file.
binary() {
    git init --quiet app
    printf 'base\0' >app/picture
    commit app "Begin"
    git -C app switch --quiet --create side
    printf 'theirs\0' >app/picture
    commit app "Theirs"
    git -C app switch --quiet main
    printf 'ours\0' >app/picture
    commit app "Ours"
    git -C app merge --quiet side >/dev/null 2>&1 || true
}

# "app" in a merge that has stopped at "clash". The other side has moved the submodule "lib" and no longer tracks "build.log", which
# lies there again; "mine" was edited meanwhile.
merge() {
    git init --quiet lib
    for number in 1 2; do
        echo $number >lib/x
        commit lib "Number $number"
    done
    git init --quiet app
    git -C app -c protocol.file.allow=always submodule --quiet add "$PWD/lib" lib
    git -C app/lib checkout --quiet HEAD~1
    for name in clash mine build.log; do seq 1 9 >app/$name; done
    commit app "Base"
    git -C app switch --quiet --create side
    git -C app/lib checkout --quiet main
    echo '*.log' >app/.gitignore
    sed -i 's/5/theirs/' app/clash
    git -C app rm --quiet --cached build.log
    commit app "Theirs"
    git -C app/lib checkout --quiet HEAD~1
    rm app/build.log
    git -C app switch --quiet main
    sed -i 's/5/ours/' app/clash
    commit app "Ours"
    git -C app merge side >/dev/null 2>&1 || true
    echo 'made again' >app/build.log
    sed -i 's/9/local/' app/mine
}

# "code" with two repositories, of which "shop" is pushed to "remote.git", and a colleague's clone of it.
colleagues() {
    git init --quiet --bare remote.git
    git init --quiet code/docs
    echo documents >code/docs/README.md
    commit code/docs "Begin the documents"
    git init --quiet code/shop
    printf '# Shop\n\nWe sell tea.\n\n| name | price |\n|------|-------|\n| tea  | 3     |\n' >code/shop/README.md
    seq 1 60 | sed 's/^/line /' >code/shop/list.txt
    commit code/shop "Begin the shop"
    git -C code/shop branch idea
    sed -i 's/^line 30$/line thirty/' code/shop/list.txt
    commit code/shop "Change the list"
    git -C code/shop remote add origin "$PWD/remote.git"
    git -C code/shop push --quiet --set-upstream origin main
    git clone --quiet remote.git colleague
}

# "app" with "main" and "onto", which parted many commits ago.
parted() {
    git init --quiet app
    commit app Begin
    git -C app branch onto
    for n in $(seq 80); do
        echo "$n" >"app/$n"
        commit app "mine $n"
    done
    git -C app switch --quiet onto
    echo o >app/o
    commit app theirs
    git -C app switch --quiet main
}

# "app" and its copy "twin" with a remote that asks as `ssh` does: for a new host, for a passphrase until it is right, and for a
# login in a hook.
guarded() {
    git init --quiet --bare server.git
    git init --quiet app
    echo one >app/one.txt
    commit app "First commit"
    git -C app remote add origin "box:$folder/server.git"
    cat >ssh <<'END'
#!/bin/sh
cd "$(dirname "$0")" || exit
host="The authenticity of host 'box' can't be established.
ED25519 key fingerprint is SHA256:abcdef.
Are you sure you want to continue connecting (yes/no/[fingerprint])? "
if [ ! -e known ]; then
    [ "$("$SSH_ASKPASS" "$host")" = yes ] || exit 255
    touch known
fi
until [ "$secret" = "open sesame" ]; do secret=$("$SSH_ASKPASS" "Enter passphrase for key 'key': ") || exit 255; done
while [ "$1" != box ]; do shift; done
eval "$2"
END
    cat >app/.git/hooks/pre-push <<'END'
#!/bin/sh
login=$(printf 'protocol=https\nhost=example.org\n\n' | git credential fill) || exit 1
case $login in *"password=secret"*) printf '%s\n\n' "$login" | git credential approve ;; *) exit 1 ;; esac
END
    chmod +x ssh app/.git/hooks/pre-push
    git -C app config core.sshCommand "$folder/ssh"
    cp -r app twin
}

# "app" has two commits, and its remote one, that the other lacks. It rebases, and signs by a key with a passphrase.
signed() {
    git init --quiet --bare remote.git
    git init --quiet app
    echo one >app/one.txt
    commit app "First commit"
    git -C app remote add origin "$folder/remote.git"
    echo theirs >app/theirs.txt
    commit app "Theirs"
    git -C app push --quiet --set-upstream origin main
    git -C app reset --quiet --hard HEAD~
    for name in Mine "Mine too"; do
        echo "$name" >>app/mine.txt
        commit app "$name"
    done
    ssh-keygen -q -t ed25519 -N "open sesame" -f key
    git -C app config pull.rebase true
    git -C app config gpg.format ssh
    git -C app config user.signingKey "$folder/key.pub"
    git -C app config commit.gpgSign true
}
