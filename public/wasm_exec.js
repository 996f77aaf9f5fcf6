// The message core of this build is plain code and needs no loader of its own.
