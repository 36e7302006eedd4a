/**
 * A command is one record: the appearance of its controls, its keys, and its action or dialog. It is sent as a text:
 * its id and, after a colon, an optional choice, as in `bold` or `font-size:12`.
 */
import type { ReactNode } from "react";
import { defineMessages, showDialog, wordsFor } from "../../ui-kit/index.ts";
import { pasteToWaitFor } from "../grid-extensions/index.ts";
import {
  type CommandHandler,
  type GridTarget,
  gridTarget,
  holdInputForNow,
  setMessage,
  useWindow,
  type ViewCommandContext,
} from "../view/index.ts";
import { hasSelection, type RibbonHost, ribbonStore, type WorkbookCommand } from "./state.ts";

/** The arguments for opening a dialog. */
export interface Opening {
  readonly host: RibbonHost;
  readonly target: GridTarget;
  /** The text after the colon in the command's id, or an empty one. */
  readonly choice: string;
  readonly onClose: () => void;
}

interface Effect {
  readonly run: CommandHandler;
  /** Opens a dialog, in place of `run`. Dialogs open at once, also while the workbook is busy. */
  readonly opens: (opening: Opening) => ReactNode;
  /** True for a command that waits by itself while the workbook is busy. Other commands are refused then. */
  readonly waits: boolean;
}

type Shown = Omit<WorkbookCommand, "id" | "run">;
interface NewCommand extends Shown, Partial<Effect> {
  /**
   * Keys that work while the focus is in the grid, and have priority over the grid's own. No control shows them. They
   * are named by their position on the keyboard, as in `Mod+Shift+Digit9`. `Cmd+…` is for macOS only.
   */
  readonly gridKeys?: readonly string[];
}

const t = defineMessages({ busy: ["工作簿正忙，请稍后再试", "The workbook is busy. Try again in a moment"] });

const effects = new Map<string, Partial<Effect>>();
const underWay = new Set<Promise<boolean>>();
const textsOfChords = new Map<string, string>();

/** Defines a command. It is only enabled if a cell is selected, unless `enabled` says otherwise. */
export function defineCommand(
  id: string,
  { run, opens, waits, gridKeys = [], ...shown }: NewCommand & (Pick<Effect, "run"> | Pick<Effect, "opens">),
): WorkbookCommand {
  effects.set(id, { run, opens, waits });
  for (const chord of gridKeys) textsOfChords.set(chord, id);
  return controlFor({ id }, shown);
}

/**
 * Defines a command without a control of its own. It is sent by boxes, dialogs and keys, and by controls for one of its
 * choices. `gridKeys` gives the choice for each key, or an empty text.
 */
export function defineAction(
  id: string,
  run: CommandHandler,
  gridKeys: Readonly<Record<string, string>> = {},
): Pick<WorkbookCommand, "id"> {
  effects.set(id, { run });
  for (const [chord, choice] of Object.entries(gridKeys)) textsOfChords.set(chord, choice ? `${id}:${choice}` : id);
  return { id };
}

/**
 * Returns a control for a command, or for one of its choices: `controlFor(format, { choice: "0%", label: t.percent })`.
 */
export function controlFor(
  { id, enabled = hasSelection }: Pick<WorkbookCommand, "id" | "enabled">,
  { choice, ...shown }: Shown & { readonly choice?: string | number },
): WorkbookCommand {
  const text = choice === undefined ? id : `${id}:${choice}`;
  return { enabled, ...shown, id: text, run: () => sendCommand(text) };
}

/** Runs a command with the value that the person entered or picked. */
export function send({ id }: Pick<WorkbookCommand, "id">, choice: string | number): unknown {
  return sendCommand(`${id}:${choice}`);
}

/** Sends a command. All controls use this function. */
export function sendCommand(text: string): unknown {
  return routeDialogCommand(text) ? undefined : runViewCommand(text);
}

export function runViewCommand(text: string): unknown {
  const { host } = ribbonStore.getState();
  if (!host) return undefined;
  const context = host.commandContext();
  if (host.isBusy() && !find(text).waits) return context.setMessage(t.busy());
  const command = dispatchInTurn(context, text).finally(() => underWay.delete(command));
  underWay.add(command);
  return command;
}

/** The only command that doesn't wait for an earlier paste: it reads its target immediately, and waits by itself. */
const PASTE = "paste";

function dispatchInTurn(context: ViewCommandContext, text: string): Promise<boolean> {
  const dispatch = () => dispatchViewCommand(context, text);
  return text.split(":")[0] === PASTE ? dispatch() : afterPaste(context, dispatch);
}

/** Runs an action after the current paste, if there is one. Until then, further input is held back. */
export async function afterPaste<Result>(
  { gridRef }: Pick<ViewCommandContext, "gridRef">,
  act: () => Result | Promise<Result>,
): Promise<Result> {
  const pasted = gridRef.current && pasteToWaitFor(gridRef.current);
  if (pasted) {
    const release = holdInputForNow();
    await pasted;
    release();
  }
  return act();
}

/** The commands that are still running. Each promise resolves to whether the command succeeded. */
export function commandsUnderWay(): ReadonlySet<Promise<boolean>> {
  return underWay;
}

export function textOfChord(chord: string): string | undefined {
  return textsOfChords.get(chord);
}

function find(text: string): Partial<Effect> & { readonly choice: string } {
  const [, id = "", choice = ""] = /^([^:]*):?(.*)$/s.exec(text) ?? [];
  return { ...effects.get(id), choice };
}

/** Opens the dialog of a command. Returns false if it has none. */
function routeDialogCommand(text: string): boolean {
  const { opens, choice } = find(text);
  const { host } = ribbonStore.getState();
  const target = opens && host && gridTarget(host.commandContext());
  if (target) void showDialog((close) => opens({ host, target, choice, onClose: () => close() }));
  return opens !== undefined;
}

/** Runs a command by its text. If it fails, this shows the error and returns false. Unknown texts have no effect. */
export async function dispatchViewCommand(context: ViewCommandContext, text: string): Promise<boolean> {
  if (!context.gridRef.current) return true;
  if (text.startsWith("error:")) {
    context.setMessage(text.slice("error:".length));
    return true;
  }
  const { run, choice } = find(text);
  let isDone = true;
  // The error of an earlier command would be taken for one of this command.
  if (useWindow.getState().message) setMessage("");
  try {
    await run?.(context, choice);
  } catch (error) {
    isDone = false;
    context.setMessage(wordsFor(error));
  }
  // The grid doesn't report every change, so the ribbon's state is refreshed after each command.
  context.refreshSelectionFormatRef.current?.();
  return isDone;
}
