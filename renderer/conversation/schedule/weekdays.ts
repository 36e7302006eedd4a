/** The weekdays, beginning with Sunday. */
export const WEEKDAY_LETTERS = "日一二三四五六";
