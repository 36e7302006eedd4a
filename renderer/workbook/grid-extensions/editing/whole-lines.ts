import {
  Direction,
  type ICellInfo,
  type IRange,
  IUniverInstanceService,
  RANGE_TYPE,
  Rectangle,
  type Workbook,
  type Worksheet,
} from "@univerjs/core";
import type { SpreadsheetSkeleton } from "@univerjs/engine-render";
import {
  getSelectionsService,
  getSheetCommandTarget,
  type ISelectionWithStyle,
  WorkbookSelectionModel,
} from "@univerjs/sheets";
import { RefSelectionsRenderService } from "@univerjs/sheets-formula-ui";
import { BaseSelectionRenderService, ExpandSelectionCommand, SheetSelectionRenderService } from "@univerjs/sheets-ui";
import { inReverse, wrapMethod } from "../../grid/index.ts";

interface Marker {
  readonly _skeleton: SpreadsheetSkeleton | undefined;
  _onPointerDown(press: unknown, zIndex: number, type: RANGE_TYPE, ...rest: unknown[]): void;
  _movingHandler(x: number, y: number, control: unknown, type: RANGE_TYPE): void;
}

const alone = (cell: ICellInfo): ICellInfo => ({
  ...cell,
  isMerged: false,
  isMergedMainCell: false,
  startRow: cell.actualRow,
  endRow: cell.actualRow,
  startColumn: cell.actualColumn,
  endColumn: cell.actualColumn,
});

function withoutMerges(skeleton: SpreadsheetSkeleton | undefined, mark: () => void): void {
  if (!skeleton) return;
  const restore = inReverse([
    wrapMethod(skeleton, "getCellByOffset", (cellAt) => (...place) => {
      const cell = cellAt(...place);
      return cell && alone(cell);
    }),
    wrapMethod(skeleton, "expandRangeByMerge", () => (range) => range),
  ]);
  try {
    mark();
  } finally {
    restore();
  }
}

const isColumns = ({ startRow, endRow }: IRange, sheet: Worksheet) =>
  startRow === 0 && endRow === sheet.getRowCount() - 1;
const isRows = ({ startColumn, endColumn }: IRange, sheet: Worksheet) =>
  startColumn === 0 && endColumn === sheet.getColumnCount() - 1;

/**
 * The selection with a single active cell. In a merged cell, this is the first one, where Enter and Tab continue. In a
 * selection of whole rows or columns, the grid would make a whole row or column active, so that the next entry would
 * replace the last one. If its first cell is merged with cells outside the selection, these would become active, too.
 */
function withOneActive(selection: ISelectionWithStyle, sheet: Worksheet): ISelectionWithStyle {
  const { range, primary } = selection;
  if (!primary) return selection;
  const isMerged = primary.isMerged || primary.isMergedMainCell;
  if (isMerged && Rectangle.contains(range, primary)) {
    const first = { actualRow: primary.startRow, actualColumn: primary.startColumn };
    return { ...selection, primary: { ...primary, ...first, isMerged: true, isMergedMainCell: true } };
  }
  return isColumns(range, sheet) || isRows(range, sheet) ? { ...selection, primary: alone(primary) } : selection;
}

let isPatched = false;

/**
 * A click on a heading selects exactly its row or column, whatever is merged across it. The grid would look at the cell
 * beside the heading. If that belongs to a merged title, a formula would get the title's first column, and Shift would
 * select all of them.
 */
export function patchWholeLines(): void {
  if (isPatched) return;
  isPatched = true;
  const prototypeOf = ({ prototype }: { readonly prototype: object }) => prototype as Marker;

  for (const marker of [SheetSelectionRenderService, RefSelectionsRenderService].map(prototypeOf)) {
    const { _onPointerDown: press } = marker;
    marker._onPointerDown = function pressLine(this: Marker, event, zIndex, type, ...rest) {
      const mark = () => press.call(this, event, zIndex, type, ...rest);
      if (type === RANGE_TYPE.NORMAL) mark();
      else withoutMerges(this._skeleton, mark);
    };
  }
  const base = prototypeOf(BaseSelectionRenderService);
  const { _movingHandler: draw } = base;
  base._movingHandler = function drawLines(this: Marker, x, y, control, type) {
    const mark = () => draw.call(this, x, y, control, type);
    if (type === RANGE_TYPE.NORMAL) mark();
    else withoutMerges(this._skeleton, mark);
  };

  const { setSelections } = WorkbookSelectionModel.prototype;
  WorkbookSelectionModel.prototype.setSelections = function setWithOneActive(sheetId, selections = [], type) {
    const sheet = (Reflect.get(this, "_workbook") as Workbook).getSheetBySheetId(sheetId);
    const active = sheet ? selections.map((one) => withOneActive(one, sheet)) : selections;
    setSelections.call(this, sheetId, active, type);
  };

  wrapMethod(ExpandSelectionCommand, "handler", (expand) => (accessor, params) => {
    const sheet = getSheetCommandTarget(accessor.get(IUniverInstanceService))?.worksheet;
    const range = getSelectionsService(accessor).getCurrentLastSelection()?.range;
    if (!sheet || !range || !params) return expand(accessor, params);
    const [columns, rows] = [isColumns(range, sheet), isRows(range, sheet)];
    if (!columns && !rows) return expand(accessor, params);
    const isSideways = params.direction === Direction.LEFT || params.direction === Direction.RIGHT;
    if (isSideways ? rows : columns) return false;
    const restore = wrapMethod(sheet.getSpanModel(), "getMergedCellRange", () => () => []);
    try {
      return expand(accessor, params);
    } finally {
      restore();
    }
  });
}
