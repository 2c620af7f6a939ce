// PIN, room and token travel as HTTP headers, which lose the spaces at their ends and carry nothing but ASCII.
export const fitsAHeader = (text: string) => /^[ -~]*$/.test(text) && text === text.trim();
