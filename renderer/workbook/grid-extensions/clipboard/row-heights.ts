/** Copies whole rows with the heights that people have set. The grid copies only the cells. */
import { BooleanNumber, type IMutationInfo, type Worksheet } from "@univerjs/core";
import {
  type IDiscreteRange,
  SetWorksheetRowHeightMutation,
  SetWorksheetRowHeightMutationFactory,
  SetWorksheetRowIsAutoHeightMutation,
  SetWorksheetRowIsAutoHeightMutationFactory,
} from "@univerjs/sheets";
import { type ISheetClipboardHook, ISheetClipboardService, PREDEFINED_HOOK_NAME_PASTE } from "@univerjs/sheets-ui";
import { wholeNumbers } from "../../../../shared/index.ts";
import { type Disposer, type GridRuntime, htmlReaderOf, inReverse, wrapMethod } from "../../grid/index.ts";
import { worksheetAt } from "../worksheet-at.ts";

/** The heights of the copied rows, with 0 for automatic height. Undefined if these aren't whole rows. */
export function heightsOfRows(sheet: Worksheet, { rows, cols }: IDiscreteRange): readonly number[] | undefined {
  const isWhole = cols[0] === 0 && (cols.at(-1) ?? 0) >= sheet.getColumnCount() - 1;
  const heightOf = (row: number) => {
    const { h = 0, ia } = sheet.getRowManager().getRow(row) ?? {};
    return ia === BooleanNumber.FALSE ? h : 0;
  };
  return isWhole ? rows.map(heightOf) : undefined;
}

interface Change {
  readonly redo: IMutationInfo;
  readonly undo: IMutationInfo;
}

/** The changes that set the heights, repeated if there are more rows. */
export function heightsChange(sheet: Worksheet, rows: readonly number[], heights: readonly number[]): Change[] {
  const rowHeight: Record<number, number> = {};
  for (const [at, row] of rows.entries()) {
    const height = heights[at % heights.length];
    if (height) rowHeight[row] = height;
  }
  const ranges = Object.keys(rowHeight).map((row) => ({
    startRow: Number(row),
    endRow: Number(row),
    startColumn: 0,
    endColumn: sheet.getColumnCount() - 1,
  }));
  if (ranges.length === 0) return [];
  const target = { unitId: sheet.getUnitId(), subUnitId: sheet.getSheetId(), ranges };
  const [sized, fixed] = [
    { ...target, rowHeight },
    { ...target, autoHeightInfo: BooleanNumber.FALSE },
  ];
  const [{ id: size }, { id: fit }] = [SetWorksheetRowHeightMutation, SetWorksheetRowIsAutoHeightMutation];
  return [
    {
      redo: { id: size, params: sized },
      undo: { id: size, params: SetWorksheetRowHeightMutationFactory(sized, sheet) },
    },
    {
      redo: { id: fit, params: fixed },
      undo: { id: fit, params: SetWorksheetRowIsAutoHeightMutationFactory(fixed, sheet) },
    },
  ];
}

/** An attribute of the copied table with the heights of whole rows, for other workbooks. */
const ATTRIBUTE = "data-height";

const heightsIn = (html: string): number[] =>
  [...new DOMParser().parseFromString(html, "text/html").querySelectorAll(`tr[${ATTRIBUTE}]`)].map((row) =>
    Number(row.getAttribute(ATTRIBUTE)),
  );

export function pasteRowHeights(runtime: GridRuntime): Disposer {
  const clipboard = runtime.univer.__getInjector().get(ISheetClipboardService);
  const reader = htmlReaderOf(runtime);
  /** The heights of the rows that are being copied. */
  let copied = new Map<number, number>();
  let carried: readonly number[] = [];
  const hook: ISheetClipboardHook = {
    id: "quorvel-row-heights",
    onBeforeCopy(unitId, subUnitId, { startRow, endRow, startColumn, endColumn }) {
      const rows = wholeNumbers(startRow, endRow);
      const sheet = worksheetAt(runtime, unitId, subUnitId);
      const heights = sheet && heightsOfRows(sheet, { rows, cols: [startColumn, endColumn] });
      copied = new Map(heights?.map((height, at) => [startRow + at, height]));
    },
    onCopyRow(row) {
      const height = copied.get(row);
      return height === undefined ? null : { [ATTRIBUTE]: String(height) };
    },
    onPasteCells(from, { unitId, subUnitId, range }, _cells, { pasteType }) {
      const sheet = worksheetAt(runtime, unitId, subUnitId);
      const source = from && worksheetAt(runtime, from.unitId, from.subUnitId);
      const heights = from ? source && heightsOfRows(source, from.range) : carried;
      const isUsual = pasteType === PREDEFINED_HOOK_NAME_PASTE.DEFAULT_PASTE;
      const changes = isUsual && sheet && heights ? heightsChange(sheet, range.rows, heights) : [];
      return { redos: changes.map(({ redo }) => redo), undos: changes.map(({ undo }) => undo) };
    },
  };
  const added = clipboard.addClipboardHook(hook);
  const reading =
    reader &&
    wrapMethod(reader, "convert", (convert) => (html) => {
      carried = html.includes(ATTRIBUTE) ? heightsIn(html) : [];
      return convert(html);
    });
  return inReverse([() => added.dispose(), ...(reading ? [reading] : [])]);
}
