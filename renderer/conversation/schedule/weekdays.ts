/** From Sunday on. */
export const WEEKDAY_LETTERS = "日一二三四五六";
