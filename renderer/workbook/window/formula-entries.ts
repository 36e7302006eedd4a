/**
 * Rejects invalid formulas. If people type one, the cell stays in edit mode with a message. Formulas from other sources
 * are corrected if their meaning is clear, and otherwise become texts.
 */
import {
  CellValueType,
  type ICellData,
  ICommandService,
  isFormulaString,
  isTextFormat,
  type Nullable,
  RedoCommand,
  UndoCommand,
} from "@univerjs/core";
import {
  AFTER_CELL_EDIT,
  type ISetRangeValuesMutationParams,
  SetRangeValuesMutation,
  SetWorksheetActiveOperation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { IEditorBridgeService, SetCellEditVisibleOperation } from "@univerjs/sheets-ui";
import { KeyCode } from "@univerjs/ui";
import { isRecord } from "../../../shared/index.ts";
import { correctFormula, formulaFault, inCapitals, soundFormula } from "../../../xlsx-runtime/formulas/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { formulaObjection } from "../formulas/index.ts";
import {
  type Disposer,
  type GridRuntime,
  inReverse,
  isInLongStep,
  isWritingFile,
  listenFirst,
  refuseCommand,
  refuseEntry,
  typedCell,
  wrapMethod,
} from "../grid/index.ts";
import { t } from "./texts.ts";

const READING_MS = 6000;
const WAYS_OUT = "canvas[id^='univer-sheet-main-canvas'], [role=tab][aria-selected=false]";

export function keepTypingFaultyFormulas(runtime: GridRuntime, host: HTMLElement): Disposer {
  const injector = runtime.univer.__getInjector();
  const commands = injector.get(ICommandService);
  const editor = injector.get(IEditorBridgeService);

  /** The reason why the typed text can't be entered. An unchanged content is always accepted. */
  function objection(): string | undefined {
    const cell = typedCell(runtime);
    if (cell?.formula === undefined) return undefined;
    const held = editor.getLatestEditCellState()?.documentLayoutObject.documentModel?.getBody()?.dataStream;
    if (held === `${cell.text}\r\n`) return undefined;
    if (!isFormulaString(correctFormula(cell.formula)) || isTextFormat(formatOf(cell))) return undefined;
    return formulaObjection(cell.formula);
  }

  function formatOf({ sheetId, row, column }: { sheetId: string; row: number; column: number }): string | undefined {
    const sheet = runtime.api.getActiveWorkbook()?.getSheetBySheetId(sheetId)?.getSheet();
    return sheet?.getComposedCellStyle(row, column).n?.pattern;
  }

  let closeLast: (() => void) | undefined;
  function explain(reason: string): void {
    closeLast?.();
    closeLast = toast(reason, { tone: "warning", duration: READING_MS, footnote: t.formulaWaysOut() });
  }

  /**
   * Whether cells were being selected for a formula. The grid ends this before it asks whether the editor may close.
   */
  let wasPicking = false;
  const picking = wrapMethod(editor, "disableForceKeepVisible", (disable) => () => {
    wasPicking = editor.isForceKeepVisible();
    disable();
    queueMicrotask(() => {
      wasPicking = false;
    });
  });

  const leaving = listenFirst(commands, (command) => {
    const { id, params } = command;
    if (id === SetCellEditVisibleOperation.id) {
      if (!isRecord(params) || params.visible !== false || params.isUnasked) return;
      if (params.keycode === KeyCode.ESC) return closeLast?.();
    } else if (id !== SetWorksheetActiveOperation.id || editor.isForceKeepVisible()) return;
    const reason = objection();
    if (reason === undefined) return closeLast?.();
    if (wasPicking) editor.enableForceKeepVisible();
    explain(reason);
    refuseEntry(reason);
    refuseCommand(commands, command, "what is typed is no formula");
  });

  // The click itself is stopped, since the grid would select the other cell anyway. A sheet tab whose change is refused
  // would also ignore further clicks.
  const press = (event: PointerEvent) => {
    if (!(event.target instanceof Element) || !event.target.closest(WAYS_OUT) || editor.isForceKeepVisible()) return;
    const reason = objection();
    if (reason === undefined) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    explain(reason);
  };
  host.addEventListener("pointerdown", press, { capture: true });
  return inReverse([
    picking,
    () => leaving.dispose(),
    () => host.removeEventListener("pointerdown", press, { capture: true }),
  ]);
}

/** Writes the functions of typed formulas in upper case. The grid doesn't do that for formulas with quoted texts. */
export function capitalizeTypedFormulas({ univer }: GridRuntime): Disposer {
  const { writeCellInterceptor } = univer.__getInjector().get(SheetInterceptorService);
  return writeCellInterceptor.intercept(AFTER_CELL_EDIT, {
    priority: 2,
    handler: (cell, _, next) => next(cell?.f ? { ...cell, f: inCapitals(cell.f) } : cell),
  });
}

/** The corrected cell if `cell` has an invalid formula. */
function soundCell(cell: Nullable<ICellData>, typed: string | undefined): ICellData | undefined {
  if (!cell?.f || !isFormulaString(cell.f) || !formulaFault(cell.f)) return undefined;
  const f = soundFormula(typed ?? cell.f);
  if (f !== undefined) return { ...cell, f: inCapitals(f) };
  return { ...cell, f: null, si: null, p: null, v: typed ?? cell.f, t: CellValueType.STRING };
}

const REPLAYS: readonly unknown[] = [UndoCommand.id, RedoCommand.id];

export function keepFaultyFormulasAsTexts(runtime: GridRuntime): Disposer {
  const commands = runtime.univer.__getInjector().get(ICommandService);
  const hook = listenFirst(commands, ({ id, params }, options) => {
    if (id !== SetRangeValuesMutation.id || !isRecord(params) || options?.onlyLocal || isWritingFile()) return;
    // An undo must restore the file's contents unchanged.
    if (isInLongStep() || REPLAYS.includes(params.trigger)) return;
    const typed = typedCell(runtime);
    const { subUnitId, cellValue = {} } = params as Partial<ISetRangeValuesMutationParams>;
    for (const [row, cells] of Object.entries(cellValue as Record<string, Record<string, Nullable<ICellData>>>))
      for (const column in cells) {
        const cell = cells[column];
        if (!cell?.f) continue;
        const isTyped = typed?.sheetId === subUnitId && typed?.row === Number(row) && typed.column === Number(column);
        const sound = soundCell(cell, isTyped ? typed.formula : undefined);
        if (sound) cells[column] = sound;
      }
  });
  return () => hook.dispose();
}
