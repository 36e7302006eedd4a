/** Draws a funnel beside each filtered field of a pivot table. Its hint lists the hidden members. */
import type { UniverRenderingContext } from "@univerjs/engine-render";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { wordsFor } from "../../ui-kit/index.ts";
import { type CellHint, type Disposer, type GridRuntime, paintOverSheets } from "../grid/index.ts";
import { filePivots, type LazyWorkbook, lacksRowLines, type Ref, type ViewCommandContext } from "../view/index.ts";
import { type FilteredField, filteredFieldsOn } from "./left-out.ts";
import { readDefinition } from "./read-definition.ts";
import { refusalsOf } from "./refresh.ts";
import { toggleSlicer } from "./slicers/slicing.ts";
import { t } from "./texts.ts";
import "@univerjs/sheets-ui/facade";

const SIZE = 16;
const FUNNEL = [
  [3, 3.5],
  [13, 3.5],
  [9.2, 8.1],
  [9.2, 13],
  [6.8, 11.8],
  [6.8, 8.1],
] as const;
const COLORS = { ground: "#ffffff", funnel: "#1476ff", reason: "#6b7280" } as const;

const funnelTop = ({ y, height }: DOMRect) => y + Math.max(0, (height - SIZE) / 2);

function isOnFunnel(cell: DOMRect, x: number, y: number): boolean {
  const [right, down] = [x - (cell.right - SIZE - 1), y - funnelTop(cell)];
  return right >= 0 && right <= SIZE && down >= 0 && down <= Math.min(SIZE, cell.height);
}

function paintFunnel(context: UniverRenderingContext, cell: DOMRect): void {
  const { right, bottom, width, height } = cell;
  // There is no room in a hidden row or column.
  if (width < SIZE / 2 || height < SIZE / 2) return;
  context.save();
  context.beginPath();
  context.rect(right - width, bottom - height, width, height);
  context.clip();
  context.translate(right - SIZE - 1, funnelTop(cell));
  context.fillStyle = COLORS.ground;
  context.fillRect(0, 0, SIZE, SIZE);
  context.fillStyle = COLORS.funnel;
  context.beginPath();
  for (const [x, y] of FUNNEL) context.lineTo(x, y);
  context.fill();
  context.restore();
}

/** Draws the reason in place of a pivot table that came without cells and can't be computed. */
function paintReason(context: UniverRenderingContext, reason: string, { x, y, height }: DOMRect): void {
  context.save();
  context.font = "13px system-ui, sans-serif";
  context.textBaseline = "middle";
  context.fillStyle = COLORS.ground;
  context.fillRect(x + 1, y + 1, context.measureText(reason).width + 8, height - 2);
  context.fillStyle = COLORS.reason;
  context.fillText(reason, x + 4, y + height / 2);
  context.restore();
}

/** The funnels of a sheet with their cells. A click on one opens the slicer of its field. */
function funnelsOn(state: LazyWorkbook, sheet: FWorksheet) {
  return filteredFieldsOn(state, sheet.getSheetId()).flatMap((field) => {
    // The report filters of a table at the top of its sheet would lie above the first row.
    if (field.row < 0) return [];
    const cell = sheet.getRange(field.row, field.column);
    // A report filter with a single visible member shows it in its cell, which has no room for a funnel then.
    const isShownInCell = field.shown.length === 1 && String(cell.getValue()) === field.shown[0];
    return isShownInCell ? [] : [{ field, cell: cell.getCellRect() }];
  });
}

export function markPivotFilters(
  runtime: GridRuntime,
  lazyWorkbookRef: Ref<LazyWorkbook>,
  commandContext: () => ViewCommandContext,
): Disposer {
  const asked = new Set<string>();
  let pointedAt: FilteredField | undefined;
  const funnels = {
    isAt(x: number, y: number): boolean {
      const state = lazyWorkbookRef.current;
      const sheet = runtime.api.getActiveWorkbook()?.getActiveSheet();
      const found = state && sheet && funnelsOn(state, sheet).find(({ cell }) => isOnFunnel(cell, x, y));
      pointedAt = found?.field;
      return found !== undefined;
    },
    press(): void {
      if (!pointedAt) return;
      const { pivotPath, field } = pointedAt;
      const context = commandContext();
      if (pivotPath === undefined) context.setMessage(t.saveFirst());
      else toggleSlicer(context, pivotPath, field).catch((error) => context.setMessage(wordsFor(error)));
    },
  };
  const paint = (context: UniverRenderingContext, sheet: FWorksheet, paintAgain: () => void) => {
    const state = lazyWorkbookRef.current;
    const sheetId = sheet.getSheetId();
    if (!state) return;
    for (const { cell } of funnelsOn(state, sheet)) paintFunnel(context, cell);
    for (const pivot of filePivots(state)) {
      if (pivot.sheetId !== sheetId) continue;
      const definition = state.pivotDefinitions.get(pivot.path);
      const refusal = refusalsOf(state).get(pivot.path);
      const { startRow, startColumn } = pivot.location;
      if (refusal && !pivot.relayout && definition && lacksRowLines(definition))
        paintReason(context, wordsFor(refusal), sheet.getRange(startRow, startColumn).getCellRect());
      const key = `${state.file.sessionId} ${pivot.path}`;
      if (definition || asked.has(key)) continue;
      asked.add(key);
      // A definition that can't be read is reported when people use the pivot table.
      readDefinition(state, pivot).then(paintAgain, () => {});
    }
  };
  return paintOverSheets(runtime, paint, funnels);
}

const MAX_NAMES = 12;

function listed(names: readonly string[]): string {
  const first = names.slice(0, MAX_NAMES).join(t.comma());
  return names.length > MAX_NAMES ? t.andOthers({ first, count: names.length }) : first;
}

function hintFor({ name, shown, hidden }: FilteredField): string {
  return shown.length <= hidden.length
    ? t.showsOnly({ name, members: listed(shown) })
    : t.leavesOut({ name, members: listed(hidden) });
}

export function pivotFilterHint(lazyWorkbookRef: Ref<LazyWorkbook>): CellHint {
  return ({ subUnitId, row, col }) => {
    const state = lazyWorkbookRef.current;
    const here = state
      ? filteredFieldsOn(state, subUnitId).filter((field) => field.row === row && field.column === col)
      : [];
    return here.length > 0 ? [...here.map(hintFor), t.changeFilter()].join("\n") : undefined;
  };
}
