import { ICommandService, type IMultiCommand, type IMutationInfo, type IUndoRedoItem } from "@univerjs/core";
import { SetSelectionsOperation, SheetsSelectionsService } from "@univerjs/sheets";
import type { FRange } from "@univerjs/sheets/facade";
import { SheetCopyCommand, SheetCutCommand, SheetPasteCommand } from "@univerjs/sheets-ui";
import { IClipboardInterfaceService } from "@univerjs/ui";
import { type GridRuntime, historyOf, runLongStep, untilTyped, wrapMethod } from "../../grid/index.ts";
import { afterLongWork, doLongWork, isAtLongWork, nextTask } from "../../view/index.ts";
import { t } from "../many-cells/texts.ts";

/** The last paste. Each one waits for the paste before it. */
let earlier: Promise<unknown> | undefined;
let copies = 0;

const SHEET_COMMANDS = { copy: SheetCopyCommand, cut: SheetCutCommand, paste: SheetPasteCommand } as const;
export type ClipboardCommand = keyof typeof SHEET_COMMANDS;

/**
 * Copies, cuts or pastes cells when the page got the key and not the grid. The grid's own commands run only while the
 * grid has the focus. So a condition that is always true replaces theirs until the command has started.
 */
export async function runSheetClipboardCommand(
  runtime: GridRuntime,
  kind: ClipboardCommand,
  pasteType?: string,
): Promise<boolean> {
  const commands = runtime.univer.__getInjector().get(ICommandService);
  const own = SHEET_COMMANDS[kind];
  let result: Promise<boolean> | undefined;
  const always: IMultiCommand = {
    id: own.id,
    type: own.type,
    name: `xlsx.sheet.${kind}`,
    multi: true,
    priority: 1000,
    preconditions: () => true,
    async handler(accessor, params) {
      const run = async () => own.handler(accessor, params);
      result = kind === "paste" ? pasteInPlace(runtime, run) : copyAnnounced(run);
      await result;
      return true;
    },
  };
  const registration = commands.registerMultipleCommand(always);
  let execution: Promise<boolean>;
  try {
    execution = commands.executeCommand(own.id, kind === "paste" ? { value: pasteType ?? "default-paste" } : undefined);
  } finally {
    registration.dispose();
  }
  await execution;
  return (await result) ?? false;
}

/** Announces a copy to the host, so that pastes in other windows wait for it instead of using the previous one. */
async function copyAnnounced(copy: () => Promise<boolean>): Promise<boolean> {
  window.workbookHost.notifyCopies(++copies);
  try {
    return await copy();
  } finally {
    window.workbookHost.notifyCopies(--copies);
  }
}

/** The undo steps that were made by pastes. */
const pastes = new WeakSet<IUndoRedoItem>();

/**
 * Pastes into the cells that were selected when the paste was requested. The grid would use the selection at the time
 * when the clipboard answers, which may have moved on. Edits made meanwhile are undone for the paste and then made
 * again, so that they count as later ones. `paste` must ask the clipboard immediately.
 */
function pasteInPlace(runtime: GridRuntime, paste: () => Promise<boolean>): Promise<boolean> {
  const { univer, api } = runtime;
  const injector = univer.__getInjector();
  const workbook = api.getActiveWorkbook();
  const asked = workbook?.getActiveRange();
  const selected = workbook ? [...injector.get(SheetsSelectionsService).getCurrentSelections()] : [];
  const history = historyOf(runtime);
  const known = history.stepsOf(workbook?.getId() ?? "");
  const before = earlier;
  let goOn = async () => {};
  const restore = wrapMethod(injector.get(IClipboardInterfaceService), "read", (read) => async () => {
    const items = await read();
    await before;
    if (!workbook || !asked) return items;
    await untilTyped(workbook);
    // A long operation that was started meanwhile, such as a sort, becomes an undo step only when it has ended.
    while (isAtLongWork()) {
      await afterLongWork();
      await nextTask();
    }
    const unitId = workbook.getId();
    const later = history.takeOut(unitId, (step) => known.has(step) || pastes.has(step));
    // These steps may have changed long lists, so they run in slices.
    const change = (mutations: readonly IMutationInfo[]) =>
      doLongWork(t.pasting(), runLongStep(runtime, mutations), { canCancel: false });
    await change(later.undoMutations);
    const since = workbook.getActiveRange();
    const hasMoved = since !== null && !isSame(asked, since);
    if (hasMoved) {
      workbook.setActiveRange(asked);
      injector
        .get(ICommandService)
        .syncExecuteCommand(SetSelectionsOperation.id, { unitId, subUnitId: asked.getSheetId(), selections: selected });
    }
    goOn = async () => {
      const pasted = history.topOf(unitId);
      if (pasted) pastes.add(pasted);
      await change(later.redoMutations);
      later.putBack();
      if (hasMoved) workbook.setActiveRange(since);
    };
    return items;
  });
  const pasting = paste();
  restore();
  const pasted = pasting.finally(() => goOn());
  const ended = pasted.then(
    () => {},
    () => {},
  );
  earlier = ended;
  void ended.then(() => {
    if (earlier === ended) earlier = undefined;
  });
  return pasted;
}

/**
 * The current paste, for commands that need the pasted cells. Undefined while a cell is being edited: then the paste
 * waits for the end of typing, and a command that waits for the paste would never run.
 */
export function pasteToWaitFor({ api }: GridRuntime): Promise<unknown> | undefined {
  return api.getActiveWorkbook()?.isCellEditing() ? undefined : earlier;
}

function isSame(one: FRange, other: FRange): boolean {
  return one.getSheetId() === other.getSheetId() && one.getA1Notation() === other.getA1Notation();
}
