/**
 * Computes sum, average and count of the selected cells in slices. The grid does that in one go, which blocks the page
 * for long lists.
 */
import {
  CellValueType,
  CommandType,
  ICommandService,
  type IRange,
  type ISelectionCell,
  type Nullable,
  type Worksheet,
} from "@univerjs/core";
import { INumfmtService, type ISelectionWithStyle, SheetsSelectionsService } from "@univerjs/sheets";
import { StatusBarController } from "@univerjs/sheets-ui";
import { create } from "zustand";
import { areaContains } from "../../../shared/workbook/index.ts";
import { type Disposer, type GridRuntime, inReverse, spilledResults } from "../grid/index.ts";
import { nextTask } from "../view/index.ts";

const SLICE_MS = 30;
const SLICE_CELLS = 5000;

/** The delay before computing, since the selection often changes again, especially while people are dragging. */
const PAUSE_MS = 100;
const DRAWING_PAUSE_MS = 500;

export interface Figures {
  readonly count: number;
  /** The figures for numbers. Undefined if there are none. */
  readonly numbers?: { readonly average: number; readonly min: number; readonly max: number; readonly sum: number };
  /** The number format of the active cell, which is used for the sum. */
  readonly pattern?: string | undefined;
}

const NONE: Figures = { count: 0 };

export const useFigures = create<Figures>(() => NONE);

interface CellValue {
  readonly v?: unknown;
  readonly t?: Nullable<CellValueType>;
}

type Cells = Readonly<Record<number, Readonly<Record<number, Nullable<CellValue>>> | undefined>>;

function numberIn({ v, t }: CellValue): number | undefined {
  const value = typeof v === "string" && t === CellValueType.NUMBER ? Number(v) : v;
  return typeof value === "number" && !Number.isNaN(value) && t !== CellValueType.STRING ? value : undefined;
}

/** The figures of the visible cells, each counted once. `results` has the spilled results of formulas. */
export function* figuresOf(
  sheet: Pick<Worksheet, "getCellMatrix" | "getRowVisible">,
  areas: readonly IRange[],
  results: Cells = {},
): Generator<void, Figures> {
  const cells: Cells = sheet.getCellMatrix().getMatrix();
  let [count, numbers, sum, min, max] = [0, 0, 0, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  let seen = 0;
  for (const [at, area] of areas.entries()) {
    for (let row = area.startRow; row <= area.endRow; row++) {
      if (seen++ >= SLICE_CELLS) {
        seen = 0;
        yield;
      }
      const [line, resultLine] = [cells[row], results[row]];
      if ((!line && !resultLine) || !sheet.getRowVisible(row)) continue;
      seen += (area.endColumn - area.startColumn) * (at + 1) + at;
      for (let column = area.startColumn; column <= area.endColumn; column++) {
        const [cell, result] = [line?.[column], resultLine?.[column]];
        const value = result ? { v: result.v ?? cell?.v, t: result.t ?? cell?.t } : cell;
        if (value?.v === undefined || value.v === null) continue;
        if (areas.find((one) => areaContains(one, row, column)) !== area) continue;
        count++;
        const number = numberIn(value);
        if (number === undefined) continue;
        numbers++;
        sum += number;
        min = Math.min(min, number);
        max = Math.max(max, number);
      }
    }
  }
  return numbers > 0 ? { count, numbers: { average: sum / numbers, min, max, sum } } : { count };
}

export function followFigures({ univer, api }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  injector.get(StatusBarController).dispose();
  const selections = injector.get(SheetsSelectionsService);
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Identifies the latest computation. Earlier ones stop when it changes. */
  let latest = {};

  function start(areas: readonly IRange[]) {
    const workbook = api.getActiveWorkbook()?.getWorkbook();
    const sheet = workbook?.getActiveSheet();
    if (!workbook || !sheet) return undefined;
    return figuresOf(sheet, areas, spilledResults(injector, sheet));
  }

  function patternOf(cell: Nullable<ISelectionCell>): string | undefined {
    const workbook = api.getActiveWorkbook()?.getWorkbook();
    const sheetId = workbook?.getActiveSheet()?.getSheetId();
    if (!workbook || !sheetId || !cell) return undefined;
    const { actualRow, actualColumn } = cell;
    return injector.get(INumfmtService).getValue(workbook.getUnitId(), sheetId, actualRow, actualColumn)?.pattern;
  }

  async function reckon(selected: readonly ISelectionWithStyle[]): Promise<void> {
    const mine = latest;
    const work = start(selected.map(({ range }) => range));
    for (let until = performance.now() + SLICE_MS; work; ) {
      const step = work.next();
      if (step.done) {
        useFigures.setState({ ...step.value, pattern: patternOf(selected.at(-1)?.primary) }, true);
        return;
      }
      if (performance.now() < until) continue;
      // The previous figures are removed, since people would think that they belong to the new selection.
      useFigures.setState(NONE, true);
      await nextTask();
      if (mine !== latest) return;
      until = performance.now() + SLICE_MS;
    }
    useFigures.setState(NONE, true);
  }

  const reckonSoon = (pause: number) => (selected: Nullable<readonly ISelectionWithStyle[]>) => {
    latest = {};
    clearTimeout(timer);
    timer = setTimeout(() => void reckon(selected ?? []), pause);
  };
  const subscriptions = [
    selections.selectionMoving$.subscribe(reckonSoon(DRAWING_PAUSE_MS)),
    selections.selectionMoveEnd$.subscribe(reckonSoon(PAUSE_MS)),
    selections.selectionSet$.subscribe(reckonSoon(PAUSE_MS)),
  ];
  const changes = injector.get(ICommandService).onCommandExecuted(({ type, params }) => {
    if (type !== CommandType.MUTATION || !params || !("subUnitId" in params)) return;
    const sheetId = api.getActiveWorkbook()?.getWorkbook().getActiveSheet()?.getSheetId();
    if (params.subUnitId === sheetId) reckonSoon(PAUSE_MS)(selections.getCurrentSelections());
  });
  return inReverse([
    () => clearTimeout(timer),
    () => changes.dispose(),
    ...subscriptions.map((subscription) => () => subscription.unsubscribe()),
  ]);
}
