// The value of a token, for what draws on a canvas: token("gain")
export const token = (name: string) => getComputedStyle(document.documentElement).getPropertyValue(`--${name}`).trim();
