/** Updates the points that the file stores with its charts. Programs that don't compute the workbook draw these. */
import { isSameJson, pause } from "../../../shared/index.ts";
import type { ChartSeries, WorkbookChartEdit } from "../../../shared/workbook/index.ts";
import { BROKEN_REFERENCE, readFormulaReferences, sheetNameMatches } from "../../../xlsx-runtime/formulas/index.ts";
import { sheetNames } from "../journal/index.ts";
import { type LazyWorkbook, type SaveRecords, storedVisuals } from "../view/index.ts";
import { dataOf } from "./chart-difference.ts";
import { findVisual } from "./file-visuals.ts";

const renewals = new WeakMap<LazyWorkbook, Promise<unknown>>();

/** Sets a promise that resolves when the charts have the present values of their cells. */
export function setRenewal(lazy: LazyWorkbook, renewal: Promise<unknown>): void {
  renewals.set(lazy, renewal);
}

/** How long a save waits for these values. Programs that compute the workbook draw the charts correctly anyway. */
const MAX_WAIT_MS = 1000;

export async function untilPointsRenewed(lazy: LazyWorkbook): Promise<void> {
  await Promise.race([renewals.get(lazy), pause(MAX_WAIT_MS)]);
}

/** Whether all cells of a reference were deleted. */
export const isDeleted = (reference = ""): boolean =>
  reference.includes(BROKEN_REFERENCE) && readFormulaReferences(reference).length === 0;

const pointsOf = ({
  values,
  numberFormat = "General",
  categories,
  outerCategories,
  categoryFormat = "General",
  name,
  furtherValues,
}: ChartSeries) => [values, numberFormat, categories, outerCategories, categoryFormat, name, furtherValues];

/** The chart edits of a save, with the present points of charts whose source sheets have changed. */
export function withRenewedPoints(
  lazy: LazyWorkbook,
  { chartEdits, formulaValues }: Pick<SaveRecords, "chartEdits" | "formulaValues">,
): WorkbookChartEdit[] {
  const { cells, structuralOps } = lazy.editJournal;
  const changed = new Set([...cells.keys(), ...structuralOps.keys(), ...formulaValues.map(({ sheetId }) => sheetId)]);
  const names = [...sheetNames(lazy)].flatMap(([id, name]) => (changed.has(id) ? name : []));
  const isChanged = (reference: string | undefined) => {
    const [source] = readFormulaReferences(reference ?? "");
    const { qualifier } = source ?? {};
    // A reference by a defined name may mean any cells.
    return qualifier === undefined || names.some((name) => sheetNameMatches(qualifier, name));
  };
  const edits = new Map(chartEdits.map((edit) => [edit.chartPath, edit]));
  for (const { id, chartPath, chart: inFile } of changed.size > 0 ? storedVisuals(lazy) : []) {
    const edit = edits.get(chartPath ?? "");
    const shown = chartPath === undefined || edit?.seriesSet ? undefined : findVisual(lazy, id)?.chart;
    const known = edit?.series ?? [];
    const series = (shown?.series ?? []).flatMap((one, index) => {
      const before = inFile?.series[index];
      const hasCopy = before && before.values.length > 0 && !isDeleted(one.valuesRef);
      const isEdited = known.some((other) => other.index === index);
      return hasCopy &&
        !isEdited &&
        one.valuesRef &&
        isChanged(one.valuesRef) &&
        !isSameJson(pointsOf(before), pointsOf(one))
        ? { index, ...dataOf(one) }
        : [];
    });
    if (chartPath !== undefined && series.length > 0)
      edits.set(chartPath, { ...edit, chartPath, series: [...known, ...series] });
  }
  return [...edits.values()];
}
