export const STRIP_WIDTH = { key: "quorvel-slides-strip-width", initial: 208, min: 140, max: 360 };
