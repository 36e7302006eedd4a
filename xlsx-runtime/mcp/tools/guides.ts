/** Guides for agents to the less common operations. */
import { isOneOf } from "../../../shared/index.ts";
import { type OperationGroup, operationLines } from "./signatures.ts";

const ADVICE: Readonly<Record<OperationGroup, string>> = {
  cells: `Write numbers as numbers. A date such as "2024-03-31" becomes one, as if typed; where it is to stay a text, give the cell the format "@" first. Prefer one set_range to many set_cell. Let formulas compute: never write a total that a formula can give. To repeat a formula down a column, write it once and use fill_range, which shifts its references; a $ keeps one in place.
Formats: "#,##0", "0.0%", "yyyy-mm-dd", '"¥"#,##0.00'. Give headers a fill and bold, and keep to few colours.`,
  "rows-and-columns": `Rows count from 1, columns are letters. References in formulas move with inserted and deleted rows; a range grows when rows come in below its first and above its last. Operations run in order, so later ones name the rows as the earlier ones left them. A sheet with a pivot table takes no inserts and deletions.`,
  "sheets-and-names": `Sheets are named by their ID from get_workbook_context or by their name. So what belongs on a new sheet can follow its add_sheet in the same call. A defined name's ref is written as in a formula: "=Sheet1!$A$1:$A$9" or a constant like "=0.13".`,
  charts: `Give add_chart a range with one header row and the categories in the first column; leave totals out. Place it beside the data with anchorCell, clear of other cells. Columns compare, lines show time, a pie needs few parts of one whole. Existing charts are named by the chartPath that read_sheet_features tells.`,
  "shapes-and-pictures": `Shapes lie over the cells, so choose an anchorCell where nothing is covered. What is there already is named by the visualId that read_sheet_features tells.`,
  tables: `A table needs a header row of texts, each different, and no merged cells. Formulas may name its columns: =SUM(Table1[Amount]). It brings its own filter buttons and stripes, so don't format rows by hand as well.`,
  pivots: `The source's first row holds the headers; fields are named by them. Leave room below and to the right of targetCell, best on a sheet of its own. Changed source data shows after refresh_pivot.`,
  "filters-and-rules": `One filter for each sheet; set_filter covers the header row and the data, then set_filter_criteria narrows a column to the values that are shown. A conditional format of kind "formula" is written for the top-left cell of its range, as in "=$C2>100". For a choice from cells use the validation "listRef", for a few fixed words "list".`,
  printing: `For wide tables: landscape, fitToWidth 1 and fitToHeight 0. Repeat the header row with printTitles "$1:$1".`,
};

export const GUIDE_NAMES = Object.keys(ADVICE);

export function guides(names: readonly string[]): string {
  return names.map((name) => guide(name)).join("\n\n");
}

function guide(name: string): string {
  if (!isOneOf(name, Object.keys(ADVICE) as OperationGroup[]))
    return `No guide named ${name}. There are: ${GUIDE_NAMES.join(", ")}.`;
  return `# ${name}\n${ADVICE[name]}\n\n${operationLines(name, true).join("\n")}`;
}
