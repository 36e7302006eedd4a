import { Direction, ICommandService, Rectangle } from "@univerjs/core";
import {
  getPrimaryForRange,
  type ISelectionWithStyle,
  SetSelectionsOperation,
  SheetsSelectionsService,
} from "@univerjs/sheets";
import { MoveSelectionCommand, MoveSelectionEnterAndTabCommand } from "@univerjs/sheets-ui";
import { type Disposer, type GridRuntime, refuseCommand } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { unlockedCellAfter } from "./unlocked-cells.ts";

/**
 * Corrects Shift+Tab and Shift+Enter on the first cell of a selection, where the grid finds no previous cell and loses
 * the selection. From a single cell, they go to the cell before it. In a larger selection, they continue at its last
 * cell.
 */
export function installBackwardMoves({ univer, api }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = univer.__getInjector();
  const commands = injector.get(ICommandService);
  const hook = commands.beforeCommandExecuted((command) => {
    if (command.id !== MoveSelectionEnterAndTabCommand.id) return;
    const direction: unknown = command.params && Reflect.get(command.params, "direction");
    const selections = injector.get(SheetsSelectionsService).getCurrentSelections();
    const [first] = selections;
    const isBackward = direction === Direction.LEFT || direction === Direction.UP;
    if (!isBackward || !first?.primary || !isAtStart(first)) return;
    const open = unlockedCellAfter(injector, lazyWorkbookRef.current, command.params);
    if (open) open.select();
    else if (selections.length === 1 && Rectangle.equals(first.range, first.primary))
      void commands.executeCommand(MoveSelectionCommand.id, { direction });
    else goToLast(selections);
    refuseCommand(commands, command, "the selection moved backwards by itself");
  });

  function goToLast(selections: readonly Readonly<ISelectionWithStyle>[]): void {
    const workbook = api.getActiveWorkbook();
    const sheet = workbook?.getActiveSheet();
    const last = selections.at(-1)?.range;
    if (!workbook || !sheet || !last) return;
    const cell = { ...last, startRow: last.endRow, startColumn: last.endColumn };
    commands.syncExecuteCommand(SetSelectionsOperation.id, {
      unitId: workbook.getId(),
      subUnitId: sheet.getSheetId(),
      selections: selections.map((one, at) => ({
        ...one,
        primary: at === selections.length - 1 ? getPrimaryForRange(cell, sheet.getSheet()) : null,
      })),
    });
  }
  return () => hook.dispose();
}

function isAtStart({ range, primary }: Readonly<ISelectionWithStyle>): boolean {
  return primary?.startRow === range.startRow && primary.startColumn === range.startColumn;
}
