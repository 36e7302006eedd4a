import { type CellScalar, cellAddress, type VisualObject } from "../../../shared/workbook/index.ts";
import { addedId, buildChartVisual, editedChart, editedShape, newShapeVisual } from "../drawings/index.ts";
import { areaOf, sizeOf } from "../plans/index.ts";
import { type Draft, type DraftSheet, draftSheet, formatAt, type SessionOperations } from "./draft.ts";

function valuesOf({ resultOf }: Draft, { id, cells }: DraftSheet, range: string): CellScalar[][] {
  const area = areaOf(range);
  const { rows, columns } = sizeOf(area);
  return Array.from({ length: rows }, (_, down) =>
    Array.from({ length: columns }, (__, right) => {
      const address = cellAddress(area.startRow + down, area.startColumn + right);
      const cell = cells.get(address);
      return cell?.formula !== undefined && cell.value === null ? resultOf(id, address) : (cell?.value ?? null);
    }),
  );
}

function replace({ sheets }: Draft, key: string, change: (visual: VisualObject) => VisualObject | undefined): void {
  for (const { visuals } of sheets) {
    const at = visuals.findIndex(({ id, chartPath }) => id === key || chartPath === key);
    const visual = visuals[at];
    if (!visual) continue;
    const after = change(visual);
    visuals.splice(at, 1, ...(after ? [after] : []));
    return;
  }
  throw new Error(`Unknown visual: ${key}`);
}

const countVisuals = ({ sheets }: Draft) => sheets.reduce((sum, { visuals }) => sum + visuals.length, 0);

export const VISUAL_CHANGES = {
  add_chart(draft, { sheetId, chartType, dataRange, title, anchorCell }) {
    const sheet = draftSheet(draft, sheetId);
    const anchor = anchorCell === undefined ? undefined : areaOf(anchorCell);
    const visual = buildChartVisual({
      id: addedId("added-chart-", countVisuals(draft)),
      sheetId,
      sheetName: sheet.name,
      chartType,
      area: areaOf(dataRange),
      values: valuesOf(draft, sheet, dataRange),
      formatAt: (row, column) => formatAt(sheet, row, column),
      others: sheet.visuals,
      ...(title !== undefined && { title }),
      ...(anchor && { anchorCell: { row: anchor.startRow, column: anchor.startColumn } }),
    });
    if (!visual) throw new Error(`${dataRange} holds no numbers to chart.`);
    sheet.visuals.push(visual);
  },
  edit_chart(draft, { op: _, chartPath, seriesData, ...changes }) {
    if (seriesData) throw new Error("Save this workbook as a file before changing the data of its charts.");
    replace(draft, chartPath, (visual) => {
      if (!visual.chart) throw new Error(`${chartPath} is no chart.`);
      return { ...visual, chart: editedChart(visual.chart, changes) };
    });
  },
  add_shape(draft, op) {
    const id = addedId("added-shape-", countVisuals(draft));
    draftSheet(draft, op.sheetId).visuals.push(newShapeVisual(id, op));
  },
  edit_shape(draft, { op: _, visualId, ...changes }) {
    replace(draft, visualId, (visual) => {
      if (visual.kind !== "shape") throw new Error(`${visualId} is no shape.`);
      return editedShape(visual, changes);
    });
  },
  delete_visual: (draft, { visualId }) => replace(draft, visualId, () => undefined),
} satisfies Partial<SessionOperations>;
