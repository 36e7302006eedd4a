/** Who marks the cells above 100% means 1. The grid's form would drop the sign, and mark none. */
import { changePackage, type TextChanges } from "./change-package.ts";

const READ = `const readShare = (text) =>
  /%\\s*$/.test(text) ? String(Number((Number.parseFloat(text.replaceAll(",", "")) / 100).toPrecision(15))) : text;\n`;

const CHANGES: TextChanges = ["inputNumberValue", "inputNumberMin", "inputNumberMax"].map((value) => [
  `value: ${value},`,
  `parser: readShare, value: ${value},`,
]);

export const typedShares = changePackage({
  name: "typed-shares",
  source: /\/@univerjs\/sheets-conditional-formatting-ui\/lib\/es\/index\.js$/,
  imports: READ,
  changes: CHANGES,
  otherwise: "The grid reads the numbers of conditional formats in another way now",
});
