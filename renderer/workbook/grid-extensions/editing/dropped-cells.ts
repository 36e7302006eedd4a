import { ICommandService, type IRange } from "@univerjs/core";
import { type IMoveRangeCommandParams, MoveRangeCommand } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { IMarkSelectionService, ISheetClipboardService } from "@univerjs/sheets-ui";
import { IClipboardInterfaceService } from "@univerjs/ui";
import { areaAround, areaContains } from "../../../../shared/workbook/index.ts";
import { IS_MAC } from "../../../ui-kit/index.ts";
import {
  type Disposer,
  type GridRuntime,
  hasContent,
  listenFirst,
  refuseCommand,
  wrapMethod,
} from "../../grid/index.ts";
import { loadRangeIntoGrid } from "../../loader/index.ts";
import { type LazyWorkbook, mayReplaceCells, type Ref, setMessage } from "../../view/index.ts";

interface Drop {
  readonly sheet: FWorksheet;
  readonly from: IRange;
  readonly to: IRange;
}

const rangeOf = (sheet: FWorksheet, { startRow, startColumn, endRow, endColumn }: IRange) =>
  sheet.getRange(startRow, startColumn, endRow - startRow + 1, endColumn - startColumn + 1);

/** Whether dropped cells replace the contents of others. Cells that are themselves being moved don't count. */
function replacesOthers({ sheet, from, to }: Drop): boolean {
  const model = sheet.getSheet();
  const lastRow = Math.min(to.endRow, sheet.getLastRow());
  const lastColumn = Math.min(to.endColumn, sheet.getLastColumn());
  for (let row = to.startRow; row <= lastRow; row++)
    for (let column = to.startColumn; column <= lastColumn; column++)
      if (!areaContains(from, row, column) && hasContent(model.getCellRaw(row, column))) return true;
  return false;
}

const select = (sheet: FWorksheet, range: IRange) => sheet.setActiveRange(rangeOf(sheet, range));

/** Inserts whole rows or columns where they were dropped. Returns false for other cells. */
function putBetween({ sheet, from, to }: Drop): boolean {
  const lines = rangeOf(sheet, from);
  if (lines.getHeight() >= sheet.getMaxRows())
    sheet.moveColumns(lines, to.startColumn > from.startColumn ? to.endColumn + 1 : to.startColumn);
  else if (lines.getWidth() >= sheet.getMaxColumns())
    sheet.moveRows(lines, to.startRow > from.startRow ? to.endRow + 1 : to.startRow);
  else return false;
  select(sheet, to);
  return true;
}

/**
 * Copies dropped cells by the clipboard's functions, but leaves what people have copied themselves in the clipboard.
 */
async function copyTo({ univer }: GridRuntime, { sheet, from, to }: Drop): Promise<boolean> {
  const injector = univer.__getInjector();
  const clipboard = injector.get(ISheetClipboardService);
  const copies = clipboard.copyContentCache();
  select(sheet, from);
  const restore = wrapMethod(injector.get(IClipboardInterfaceService), "write", () => async () => {});
  const isCopied = await clipboard.copy().finally(restore);
  const copyId = copies.getLastCopyId();
  if (!isCopied || !copyId) return false;
  injector.get(IMarkSelectionService).removeAllShapes();
  select(sheet, to);
  const isDone = await clipboard.pasteByCopyId(copyId);
  copies.del(copyId);
  return isDone;
}

/**
 * Handles cells that people drag by their border: some keys make it a copy or an insertion, and people are asked before
 * other cells are replaced. The grid would always move and replace. Moves by other commands are left alone.
 */
export function installDroppedCells(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const commands = runtime.univer.__getInjector().get(ICommandService);
  let meant: IMoveRangeCommandParams | undefined;

  async function drop(dropped: Drop, { altKey, ctrlKey, shiftKey }: PointerEvent): Promise<void> {
    const { sheet, from, to } = dropped;
    if (!(await loadRangeIntoGrid(runtime, lazyWorkbookRef, sheet, areaAround(from, to), setMessage))) return;
    const isCopied = IS_MAC ? altKey : ctrlKey;
    if (shiftKey && !isCopied && putBetween(dropped)) return;
    if (replacesOthers(dropped) && !(await mayReplaceCells())) return;
    if (isCopied) await copyTo(runtime, dropped);
    else {
      meant = { fromRange: from, toRange: to };
      await commands.executeCommand(MoveRangeCommand.id, meant);
    }
  }
  const hook = listenFirst(commands, (command) => {
    const release = globalThis.event;
    const sheet = runtime.api.getActiveWorkbook()?.getActiveSheet();
    if (command.id !== MoveRangeCommand.id || command.params === meant) return;
    if (!sheet || release?.type !== "pointerup") return;
    const { fromRange: from, toRange: to } = command.params as IMoveRangeCommandParams;
    void drop({ sheet, from, to }, release as PointerEvent);
    refuseCommand(commands, command, "it is asked first what is meant");
  });
  return () => hook.dispose();
}
