// The web view looks for what a page has left behind only when it has grown by as much again, which is 100 MB after a
// dozen laps. A large buffer that nobody keeps makes it look at once. It is never written to, so it takes no memory.
export const collectGarbage = () => void new ArrayBuffer(128 << 20);
