// The web view looks for what a page has left behind only when it has grown by as much again, which is 100 MB after a
// dozen laps. A large buffer that nobody keeps makes it look at once. It is never written to, so it takes no memory.
// The length is asked for, or the build would leave the unused buffer out.
export const collectGarbage = () => new ArrayBuffer(128 << 20).byteLength;
