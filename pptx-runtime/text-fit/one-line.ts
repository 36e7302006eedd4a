/**
 * A title that exceeds its line by a word or two gets smaller, since those would stand alone on a second line. `least`
 * is the smallest share of its size for that, and `reserve` the width that other programs may need beyond ours.
 */
export const TITLE_ON_ONE_LINE = { least: 0.8, reserve: 1.03 };
