/**
 * The limits for making a title smaller so that it fits on one line, if only a word or two would be on the second one.
 * `least` is the minimum scale, and `reserve` the additional width that other programs may need.
 */
export const TITLE_ON_ONE_LINE = { least: 0.8, reserve: 1.03 };
