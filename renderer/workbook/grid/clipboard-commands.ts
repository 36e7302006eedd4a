import { ICommandService, type IMultiCommand } from "@univerjs/core";
import { SheetCopyCommand, SheetCutCommand, SheetPasteCommand } from "@univerjs/sheets-ui";
import { pasteInPlace } from "./paste-in-place.ts";
import type { GridRuntime } from "./runtime.ts";

const SHEET_COMMANDS = { copy: SheetCopyCommand, cut: SheetCutCommand, paste: SheetPasteCommand } as const;
export type ClipboardCommand = keyof typeof SHEET_COMMANDS;

/**
 * Copies, cuts or pastes cells although the page, and not the grid, got the key. The grid's own commands run only while
 * it has the focus, so one that always runs stands before them until this one has begun.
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
      result = kind === "paste" ? pasteInPlace(runtime, run) : run();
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
