/** Keys that the page takes before the grid or the browser sees them. */
import { DOCS_NORMAL_EDITOR_UNIT_ID_KEY } from "@univerjs/core";
import { isOneOf } from "../../../../shared/index.ts";
import { isChrome, isComposing, isTextField } from "../../../ui-kit/index.ts";
import { isAtLongWork, type ViewContext } from "../../view/index.ts";
import { sendCommand } from "../command.ts";
import { chordOf, hasPrimaryModifier } from "./shortcuts.ts";

interface Listening {
  readonly target: Window | HTMLElement;
  /** The element that the view is drawn in. */
  readonly root: HTMLElement;
  readonly isMac: boolean;
  readonly busy: () => boolean;
  readonly onError: (error: unknown) => void;
}

/**
 * Whether the page may handle a key that was pressed in an element. Text fields of the page keep their keys, but the
 * grid's cell editor doesn't count as one: saving or copying there concerns the workbook.
 */
function mayTakeKeys(element: EventTarget | null): boolean {
  if (!(element instanceof HTMLElement)) return true;
  return !isChrome(element) && (!isTextField(element) || element.isContentEditable);
}

export function isDialogOpen(root: ParentNode): boolean {
  return root.querySelector("[data-ui-dialog], [role=dialog][aria-modal=true]") !== null;
}

interface Taken {
  readonly run: () => unknown;
  /**
   * The key also works while the workbook is busy, even if a dialog shows the progress. Its action then follows after
   * that work.
   */
  readonly waits?: boolean;
}

function listen({ target, root, busy, onError }: Listening, act: (press: KeyboardEvent) => Taken | undefined) {
  function onKeyDown(event: Event): void {
    if (!(event instanceof KeyboardEvent) || event.defaultPrevented || isComposing(event)) return;
    const taken = act(event);
    if (!taken || (busy() && !taken.waits)) return;
    const { ownerDocument } = root;
    // Keys that were pressed before the sheet was there are replayed later. By then, the focus may be elsewhere.
    const isLate = !event.isTrusted;
    const isFree = () =>
      !isDialogOpen(ownerDocument) && mayTakeKeys(event.target) && (isLate || mayTakeKeys(ownerDocument.activeElement));
    // The key was pressed in the dialog that shows the progress. Like other input during long work, it is meant for the
    // grid.
    const isInProgressDialog = () => isAtLongWork() && isChrome(ownerDocument.activeElement);
    if (!(taken.waits && isInProgressDialog()) && !isFree()) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (!event.repeat) Promise.resolve().then(taken.run).catch(onError);
  }
  target.addEventListener("keydown", onKeyDown, { capture: true });
  return { dispose: () => target.removeEventListener("keydown", onKeyDown, { capture: true }) };
}

export function installSaveShortcut(listening: Listening & { readonly save: (mode: "save" | "save-as") => unknown }) {
  return listen(listening, (press) => {
    const isS = press.code === "KeyS" || press.key.toLowerCase() === "s";
    if (!isS || press.altKey || !hasPrimaryModifier(press, listening.isMac)) return undefined;
    return { run: () => listening.save(press.shiftKey ? "save-as" : "save"), waits: true };
  });
}

/** The command for each key. The keys without letters are older, and many people still use them. */
const CLIPBOARD_KEYS: Readonly<Record<string, string>> = {
  "Mod+KeyC": "copy",
  "Mod+KeyX": "cut",
  "Mod+KeyV": "paste",
  "Mod+Shift+KeyV": "paste:values",
  "Mod+Insert": "copy",
  "Shift+Delete": "cut",
  "Shift+Insert": "paste",
};

/**
 * Whether a key is meant for the cells. Text that is being typed in a cell has its own selection, and so have the text
 * fields of the grid's panels.
 */
function isForCells({ gridRef }: ViewContext, target: EventTarget | null): boolean {
  const workbook = gridRef.current?.api.getActiveWorkbook();
  const isOtherField =
    target instanceof HTMLElement && target.isContentEditable && !target.id.endsWith(DOCS_NORMAL_EDITOR_UNIT_ID_KEY);
  return workbook?.isCellEditing() === false && !isOtherField;
}

export function clipboardCommand(view: ViewContext, press: KeyboardEvent, isMac: boolean): string | undefined {
  return isForCells(view, press.target) ? CLIPBOARD_KEYS[chordOf(press, isMac)] : undefined;
}

interface ClipboardListening extends Listening {
  readonly view: ViewContext;
}

export function installClipboardShortcuts(listening: ClipboardListening) {
  const { view, isMac } = listening;
  // The clipboard's commands handle a busy workbook themselves.
  const keys = listen({ ...listening, busy: () => false }, (press) => {
    const command = clipboardCommand(view, press, isMac);
    return command === undefined ? undefined : { run: () => sendCommand(command) };
  });
  const events = takeClipboardEvents(listening);
  return {
    dispose() {
      keys.dispose();
      events.dispose();
    },
  };
}

/**
 * Handles the browser's clipboard events, which are also sent by menus of the browser and the system. The grid would
 * only use the data of the event, which are the displayed texts.
 */
function takeClipboardEvents({ target, root, view }: ClipboardListening) {
  function onClipboard(event: Event): void {
    if (!(event instanceof ClipboardEvent) || !isOneOf(event.type, ["copy", "cut", "paste"])) return;
    if (!isForCells(view, event.target) || !mayTakeKeys(event.target) || isDialogOpen(root.ownerDocument)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    // The browser's "Paste and Match Style" only provides plain text.
    const isPlain = event.type === "paste" && event.clipboardData?.types.join() === "text/plain";
    sendCommand(isPlain ? "paste:values" : event.type);
  }
  /**
   * On some systems, a click with the mouse wheel pastes the text that was last selected anywhere. This would replace
   * the content of a cell.
   */
  function onRelease(event: Event): void {
    if (event instanceof MouseEvent && event.button === 1 && !isTextField(event.target)) event.preventDefault();
  }
  const listeners = { copy: onClipboard, cut: onClipboard, paste: onClipboard, mouseup: onRelease };
  for (const [type, listener] of Object.entries(listeners)) target.addEventListener(type, listener, { capture: true });
  return {
    dispose() {
      for (const [type, listener] of Object.entries(listeners))
        target.removeEventListener(type, listener, { capture: true });
    },
  };
}
