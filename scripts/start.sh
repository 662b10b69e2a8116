#!/bin/sh
# The C library would keep much of the memory that pictures took.
export MALLOC_ARENA_MAX=2 MALLOC_MMAP_THRESHOLD_=1048576
exec node "$(dirname "$0")/start.mjs" "$@"
