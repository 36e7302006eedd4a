/** Numbers as people see them, where the library that writes them by their formats falls short. */
export { narrowText } from "./chinese-dates.ts";
export { chineseDisplay } from "./chinese-display.ts";
export { displayRoundedValue } from "./rounding.ts";
