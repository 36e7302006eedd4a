/**
 * The values that a filter offers stand in the same order as a column that people sort, on every machine. Who looks for some
 * of them wants to see these, whatever the column was filtered by before, and gets them also when Enter follows at once: the
 * grid would still have those for the first letter.
 */
import { join } from "node:path";
import { ROOT } from "../source-files.ts";
import { changePackage } from "./change-package.ts";

const ORDER = join(ROOT, "shared/workbook/text-order.ts").replaceAll("\\", "/");

export const listedValues = changePackage({
  name: "listed-values",
  source: /\/@univerjs\/sheets-filter-ui\/lib\/es\/index\.js$/,
  imports: `import { compareTexts } from ${JSON.stringify(ORDER)};\n`,
  changes: [
    ["throttleTime(500, void 0, {\n\t\t\tleading: true,\n\t\t\ttrailing: true\n\t\t})", "distinctUntilChanged()"],
    ["else return strA.localeCompare(strB);", "else return compareTexts(strA, strB);"],
    [
      "return searchTree(items, searchString.toLowerCase().split(/\\s+/).filter((s) => !!s));",
      `const found = Tools.deepClone(searchTree(items, searchString.toLowerCase().split(/\\s+/).filter((s) => !!s)));
       found.forEach((item) => updateLeafNodesCheckedStatus(item, true));
       return found;`,
    ],
  ],
  otherwise: "The grid lists the values of a filter in another way now",
});
