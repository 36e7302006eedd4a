/**
 * Enters text that was typed before the cells existed, and input made during long work. It is entered by commands and
 * not by key events, so that it arrives even if the focus is elsewhere by then. Until this is done, the grid can't be
 * clicked.
 */
import {
  DOCS_NORMAL_EDITOR_UNIT_ID_KEY,
  FOCUSING_UNIVER_EDITOR,
  ICommandService,
  IContextService,
} from "@univerjs/core";
import { IEditorService } from "@univerjs/docs-ui";
import { DeviceInputEventType } from "@univerjs/engine-render";
import { SetCellEditVisibleOperation } from "@univerjs/sheets-ui";
import { KeyCode } from "@univerjs/ui";
import { pause } from "../../../shared/index.ts";
import { isTextField, returnFocus } from "../../ui-kit/index.ts";
import { type Disposer, formAround, type GridRuntime, UNASKED } from "../grid/index.ts";
import { commandsUnderWay, isSheetTab } from "../ribbon/index.ts";
import { holdInputAtLongWork, isAtLongWork, nextTask } from "../view/index.ts";
import {
  closeEarlyField,
  forgetTyped,
  holdTyped,
  isEarlyField,
  nextTypedText,
  notePresses,
  openEarlyField,
  releaseTyped,
  type TypedCell,
} from "./early-field.ts";
import { BACK } from "./entering-backwards.ts";
import { canType, cellEditorIn, focusGrid } from "./grid-keyboard.ts";

/** The grid's codes for the keys that end editing. */
const WAYS_OUT: Readonly<Record<string, KeyCode>> = {
  Enter: KeyCode.ENTER,
  Tab: KeyCode.TAB,
  ArrowUp: KeyCode.ARROW_UP,
  ArrowDown: KeyCode.ARROW_DOWN,
  ArrowLeft: KeyCode.ARROW_LEFT,
  ArrowRight: KeyCode.ARROW_RIGHT,
  "Shift+Enter": BACK.enter,
  "Shift+Tab": BACK.tab,
};

const LOOK_MS = 20;
const MAX_LOOKS = 250;

let entering: Promise<void> | undefined;
let holds = 0;

export function enterTypedAhead(runtime: GridRuntime, host: HTMLElement): Promise<void> {
  entering ??= enterAll(runtime, host).finally(() => {
    entering = undefined;
  });
  return entering;
}

/** Holds back input during long work, and repeats it afterwards in the same order. */
export function holdInputForLater(runtime: GridRuntime, host: HTMLElement): Disposer {
  return holdInputAtLongWork(() => {
    // A button of the ribbon has the focus only briefly, so that is returned first.
    returnFocus();
    const { activeElement } = document;
    const isInGrid = host.contains(activeElement) && !formAround(activeElement);
    if (activeElement !== document.body && !isInGrid && !isEarlyField(activeElement)) return undefined;
    host.inert = true;
    host.dataset.waiting = "";
    openEarlyField();
    notePresses();
    holdTyped();
    holds++;
    return async (isDone) => {
      holds--;
      if (!isDone) forgetTyped();
      // The command that needed the work continues first, and may start further work.
      await nextTask();
      if (!(await untilCommandsEnd())) forgetTyped();
      if (holds > 0) return;
      releaseTyped();
      await enterTypedAhead(runtime, host);
    };
  });
}

/** Waits until all running commands have ended. Returns false if one has failed. */
async function untilCommandsEnd(besides: ReadonlySet<Promise<boolean>> = new Set()): Promise<boolean> {
  let isDone = true;
  const next = () => [...commandsUnderWay()].find((command) => !besides.has(command));
  for (let command = next(); command; command = next()) isDone = (await command) && isDone;
  return isDone;
}

async function enterAll(runtime: GridRuntime, host: HTMLElement): Promise<void> {
  // The cell editor is created some frames after the sheet.
  for (let look = 0; look < MAX_LOOKS && hasWorkbook(runtime) && !canType(runtime); look += 1) await nextLook();
  // Commands that were already running aren't awaited, since one of them may have opened the workbook.
  const before = new Set(commandsUnderWay());
  while (hasWorkbook(runtime)) {
    const cell = await nextTypedText();
    if (!cell) break;
    const asked = document.querySelectorAll(ASKS).length;
    const isKnown = await enter(runtime, host, cell);
    // The grid selects the next cell in a later task. If people have clicked into a field, there is no wait, since they
    // may continue typing there, and the earlier text has to be there first.
    if (!pressedField(host)) await pause(0);
    const isDone = await untilCommandsEnd(before);
    const isAsked = !isAtLongWork() && document.querySelectorAll(ASKS).length > asked;
    if (!isKnown || !isDone || isAsked) forgetTyped();
  }
  const { text, hadFocus } = closeEarlyField();
  host.inert = false;
  delete host.dataset.waiting;
  if (text && hasWorkbook(runtime)) typeText(runtime, host, text);
  // If people are in another page by now, the grid gets the focus when they return.
  if (hadFocus || !document.hasFocus()) focusGrid(host);
}

/**
 * Selects dialogs and menus, which need an answer that people couldn't foresee. Further input is dropped then. Messages
 * don't count.
 */
const ASKS = "[data-ui-dialog], [data-ui-popup], [role=dialog]:not([aria-modal=false]), [role=menu]";

/** A field outside the sheet, such as the name box, into which people have clicked. */
function pressedField(host: HTMLElement): HTMLElement | undefined {
  const { activeElement } = document;
  const isField = isTextField(activeElement) && !isEarlyField(activeElement) && !host.contains(activeElement);
  return isField && activeElement instanceof HTMLElement ? activeElement : undefined;
}

function typeText(runtime: GridRuntime, host: HTMLElement, text: string): void {
  if (pressedField(host)) document.execCommand("insertText", false, text);
  else beginCell(runtime, text);
}

/** Enters a recorded text. Returns false if its ending can't be repeated; all later input must then be dropped. */
async function enter(runtime: GridRuntime, host: HTMLElement, { text, end }: TypedCell): Promise<boolean> {
  if (text) typeText(runtime, host, text);
  if (!(end instanceof KeyboardEvent)) return pressAgain(host, end);
  const field = pressedField(host);
  if (field) {
    // The editor needs a moment to take over its text.
    await Promise.resolve();
    field.dispatchEvent(new KeyboardEvent(end.type, end));
  } else leaveCell(runtime, host, end);
  return true;
}

const hasWorkbook = ({ api }: GridRuntime) => api.getActiveWorkbook() !== null;

/** Waits before the next check. A hidden page draws no frames, so this waits until it is visible again. */
function nextLook(): Promise<unknown> {
  if (!document.hidden) return pause(LOOK_MS);
  return new Promise((resolve) => document.addEventListener("visibilitychange", resolve, { once: true }));
}

function setEditing({ univer, api }: GridRuntime, visible: boolean, keycode?: KeyCode): void {
  const unitId = api.getActiveWorkbook()?.getId();
  const change = {
    visible,
    unitId,
    eventType: DeviceInputEventType.Keyboard,
    // The entry is accepted even if it is invalid, since people couldn't see a message yet.
    ...(keycode !== undefined && { ...UNASKED, keycode }),
  };
  univer.__getInjector().get(ICommandService).syncExecuteCommand(SetCellEditVisibleOperation.id, change);
}

function beginCell(runtime: GridRuntime, text: string): void {
  setEditing(runtime, true);
  runtime.univer.__getInjector().get(IEditorService).getEditor(DOCS_NORMAL_EDITOR_UNIT_ID_KEY)?.replaceText(text);
}

function leaveCell(runtime: GridRuntime, host: HTMLElement, key: KeyboardEvent): void {
  const way = WAYS_OUT[key.shiftKey ? `Shift+${key.key}` : key.key];
  const isEditing = runtime.api.getActiveWorkbook()?.isCellEditing() === true;
  if (isEditing && way !== undefined) setEditing(runtime, false, way);
  else asIfFocused(runtime, () => cellEditorIn(host)?.dispatchEvent(new KeyboardEvent(key.type, key)));
}

/** Repeats a click on cells, a sheet tab, a button or a field. */
function pressAgain(host: HTMLElement, press: MouseEvent): boolean {
  if (press.type !== "pointerdown" || press.button !== 0) return false;
  host.inert = false;
  const pressed = document.elementFromPoint(press.clientX, press.clientY);
  const isCells = pressed instanceof HTMLCanvasElement && host.contains(pressed);
  const isField = isTextField(pressed) && !host.contains(pressed);
  const isKnown = isCells || isField || isSheetTab(pressed) || !!pressed?.closest("button");
  if (isKnown) for (const type of PRESS) pressed?.dispatchEvent(new PointerEvent(type, press));
  if (isField && pressed instanceof HTMLElement) pressed.focus();
  host.inert = true;
  return isKnown;
}

const PRESS = ["pointerdown", "mousedown", "pointerup", "lostpointercapture", "mouseup", "click"];

/** Runs `press` while the grid believes that it has the focus. Otherwise, it ignores keys. */
function asIfFocused({ univer }: GridRuntime, press: () => void): void {
  const context = univer.__getInjector().get(IContextService);
  const before = context.getContextValue(FOCUSING_UNIVER_EDITOR);
  context.setContextValue(FOCUSING_UNIVER_EDITOR, true);
  press();
  context.setContextValue(FOCUSING_UNIVER_EDITOR, before);
}
