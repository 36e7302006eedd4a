/**
 * What was typed before there were cells to take it, and what was typed and pressed during long work. It is put into the
 * cells without the keyboard, so it gets there wherever people are by then. Until all of it has, nothing in the grid can be
 * chosen.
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
  nextTyped,
  notePresses,
  openEarlyField,
  releaseTyped,
  type TypedCell,
} from "./early-field.ts";
import { canType, cellEditorIn, focusGrid } from "./grid-keyboard.ts";
import { BACK } from "./ways-back.ts";

/** How the framework names the ways out of a cell. */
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

/** What people do while they wait for something comes after that, in their order. */
export function holdInputForLater(runtime: GridRuntime, host: HTMLElement): Disposer {
  return holdInputAtLongWork(() => {
    // A button of the ribbon only has the keyboard for a moment.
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
      // What the work was for comes first, which may be more of it.
      await nextTask();
      if (!(await untilCommandsEnd())) forgetTyped();
      if (holds > 0) return;
      releaseTyped();
      await enterTypedAhead(runtime, host);
    };
  });
}

/** Answers whether none of them has failed. */
async function untilCommandsEnd(besides: ReadonlySet<Promise<boolean>> = new Set()): Promise<boolean> {
  let isDone = true;
  const next = () => [...commandsUnderWay()].find((command) => !besides.has(command));
  for (let command = next(); command; command = next()) isDone = (await command) && isDone;
  return isDone;
}

async function enterAll(runtime: GridRuntime, host: HTMLElement): Promise<void> {
  // The cell editor is drawn some frames after the sheet.
  for (let look = 0; look < MAX_LOOKS && hasWorkbook(runtime) && !canType(runtime); look += 1) await nextLook();
  // One of them may have brought the workbook.
  const before = new Set(commandsUnderWay());
  while (hasWorkbook(runtime)) {
    const cell = await nextTyped();
    if (!cell) break;
    const asked = document.querySelectorAll(ASKS).length;
    const isKnown = await enter(runtime, host, cell);
    // The grid goes on to the next cell in tasks of its own. In a field, people type on themselves with the next task, and
    // all that they typed before has to be there by then.
    if (!pressedField(host)) await pause(0);
    const isDone = await untilCommandsEnd(before);
    const isAsked = !isAtLongWork() && document.querySelectorAll(ASKS).length > asked;
    if (!isKnown || !isDone || isAsked) forgetTyped();
  }
  const { text, hadFocus } = closeEarlyField();
  host.inert = false;
  delete host.dataset.waiting;
  if (text && hasWorkbook(runtime)) typeText(runtime, host, text);
  // Who is in another page by now has the grid once they come back.
  if (hadFocus || !document.hasFocus()) focusGrid(host);
}

/** What opens wants an answer, and nobody could know of it. A message that shows up meanwhile wants none. */
const ASKS = "[data-ui-dialog], [data-ui-popup], [role=dialog]:not([aria-modal=false]), [role=menu]";

/** A field beside the sheet, such as the name box, that was pressed before. */
function pressedField(host: HTMLElement): HTMLElement | undefined {
  const { activeElement } = document;
  const isField = isTextField(activeElement) && !isEarlyField(activeElement) && !host.contains(activeElement);
  return isField && activeElement instanceof HTMLElement ? activeElement : undefined;
}

function typeText(runtime: GridRuntime, host: HTMLElement, text: string): void {
  if (pressedField(host)) document.execCommand("insertText", false, text);
  else beginCell(runtime, text);
}

/** False for what can't be done later, and then nothing that came after it may be. */
async function enter(runtime: GridRuntime, host: HTMLElement, { text, end }: TypedCell): Promise<boolean> {
  if (text) typeText(runtime, host, text);
  if (!(end instanceof KeyboardEvent)) return pressAgain(host, end);
  const field = pressedField(host);
  if (field) {
    // It is drawn with its text first.
    await Promise.resolve();
    field.dispatchEvent(new KeyboardEvent(end.type, end));
  } else leaveCell(runtime, host, end);
  return true;
}

const hasWorkbook = ({ api }: GridRuntime) => api.getActiveWorkbook() !== null;

/** Nothing is drawn in a view that nobody sees. */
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
    // Nobody could see yet what was wrong with an entry.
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

/** On cells, a sheet's tab, a button or a field. */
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

/** The grid has no ear for keys while the keyboard is elsewhere. */
function asIfFocused({ univer }: GridRuntime, press: () => void): void {
  const context = univer.__getInjector().get(IContextService);
  const before = context.getContextValue(FOCUSING_UNIVER_EDITOR);
  context.setContextValue(FOCUSING_UNIVER_EDITOR, true);
  press();
  context.setContextValue(FOCUSING_UNIVER_EDITOR, before);
}
