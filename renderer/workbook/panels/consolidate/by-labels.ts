import { columnLabel } from "../../../../shared/workbook/index.ts";
import { UserError } from "../../../ui-kit/index.ts";
import { t } from "./texts.ts";

export const CONSOLIDATE_FUNCTIONS = ["sum", "count", "average", "max", "min"] as const;
export type ConsolidateFunction = (typeof CONSOLIDATE_FUNCTIONS)[number];

export interface LabelledArea {
  /** The reference to a column of the source in formulas. Column 0 holds the labels. */
  readonly columnReference: (column: number) => string;
  readonly width: number;
  readonly labels: readonly string[];
}

interface Place {
  readonly row: number;
  readonly column: number;
}

/**
 * The criterion by which SUMIF finds a label literally, although it may begin with an operator or contain wildcards.
 */
function criterionFor(label: string, cell: string): string {
  const plain = /[*?]/.test(label) ? `SUBSTITUTE(SUBSTITUTE(SUBSTITUTE(${cell},"~","~~"),"*","~*"),"?","~?")` : cell;
  return plain !== cell || /^[<>=]/.test(label) ? `"="&${plain}` : cell;
}

/**
 * The rows of the result, one for each label. They contain the label and a formula for each column. Throws if that
 * isn't possible.
 */
export function buildConsolidateByLabels(
  name: ConsolidateFunction,
  areas: readonly LabelledArea[],
  destination: Place,
): string[][] {
  if (name === "max" || name === "min") throw new UserError(t.appConsolidateMaxMinLabels());
  if (areas.some(({ width }) => width < 2)) throw new UserError(t.appConsolidateLabelNeedsCols());
  const labels = [...new Set(areas.flatMap((area) => area.labels).filter((label) => label !== ""))];
  if (labels.length === 0) throw new UserError(t.appConsolidateNoLabels());
  const valueColumns = Math.max(...areas.map(({ width }) => width)) - 1;
  return labels.map((label, at) => {
    const criterion = criterionFor(label, `$${columnLabel(destination.column)}${destination.row + at + 1}`);
    const cells = Array.from({ length: valueColumns }, (_, column) => {
      const holding = areas.filter((area) => area.labels.includes(label) && area.width > column + 1);
      return holding.length === 0 ? "" : formulaOver(name, holding, column + 1, criterion);
    });
    return [label, ...cells];
  });
}

function formulaOver(
  name: "sum" | "count" | "average",
  areas: readonly LabelledArea[],
  column: number,
  criterion: string,
): string {
  const sums = areas
    .map(({ columnReference }) => `SUMIF(${columnReference(0)},${criterion},${columnReference(column)})`)
    .join("+");
  const counts = areas.map(({ columnReference }) => `COUNTIF(${columnReference(0)},${criterion})`).join("+");
  return name === "sum" ? `=${sums}` : name === "count" ? `=${counts}` : `=(${sums})/(${counts})`;
}
