import { IShortcutService } from "@univerjs/ui";
import { IS_MAC, isChrome, isTextField, wordsFor } from "../../../ui-kit/index.ts";
import { formAround, wrapMethod } from "../../grid/index.ts";
import { afterPaste, sendCommand } from "../command.ts";
import { type RibbonHost, ribbonStore } from "../state.ts";
import { clipboardCommand, installClipboardShortcuts, installSaveShortcut, isDialogOpen } from "./capturing.ts";
import { popupKey } from "./popup-keys.ts";
import { resolveGridShortcut, ribbonShortcut } from "./shortcuts.ts";

/** Installs all keys of the view. Returns a function that removes them. */
export function installGridKeys(host: RibbonHost): () => void {
  const context = host.commandContext();
  const { gridRef, setMessage } = context;
  const listening = {
    target: window,
    root: document.body,
    isMac: IS_MAC,
    busy: host.isBusy,
    onError: (error: unknown) => setMessage(wordsFor(error)),
  };

  /** Keys that are pressed while an object is selected aren't meant for the cells. */
  const isOnObject = () => ribbonStore.getState().selectedVisual !== null;
  function isForGrid({ target, key }: KeyboardEvent): boolean {
    if (isOnObject() && !/^Page(Up|Down)$/.test(key)) return false;
    // A text field in a form has its own undo and selection.
    if (formAround(target) && isTextField(target)) return false;
    return target === document.body || (target instanceof Node && !!host.gridElement()?.contains(target));
  }
  /** The action of the view for a key that it handles instead of the grid. */
  function actionFor(event: KeyboardEvent): (() => unknown) | undefined {
    const inPopup = gridRef.current && popupKey(gridRef.current, event);
    if (inPopup) return inPopup;
    if (event.key === "Escape" && ribbonStore.getState().painting && !isDialogOpen(document))
      return () => sendCommand("format-painter:off");
    const found = resolveGridShortcut(event, {
      busy: host.isBusy(),
      modalOpen: isDialogOpen(document),
      cellEditing: gridRef.current?.api.getActiveWorkbook()?.isCellEditing() ?? false,
      gridTarget: isForGrid(event) && !isChrome(event.target),
      isMac: IS_MAC,
    });
    return found ? () => sendCommand(found) : undefined;
  }

  function onKeyDown(event: KeyboardEvent): void {
    const fold = ribbonShortcut(event, IS_MAC);
    if (fold && !isDialogOpen(document)) {
      event.preventDefault();
      const look = fold === "toggle" ? "hidden" : "compact";
      ribbonStore.setState(({ ribbonLook }) => ({ ribbonLook: ribbonLook === look ? "full" : look }));
      return;
    }
    const act = actionFor(event);
    if (!act) return;
    event.preventDefault();
    event.stopPropagation();
    act();
  }

  const isTaken = (event: KeyboardEvent) =>
    isOnObject() || clipboardCommand(context, event, IS_MAC) !== undefined || actionFor(event) !== undefined;
  // The grid receives keys first, and would use some of these otherwise.
  const shortcuts = gridRef.current?.univer.__getInjector().get(IShortcutService);
  const restoreShortcuts =
    shortcuts &&
    wrapMethod(shortcuts, "dispatch", (dispatch) => (event) => (isTaken(event) ? undefined : dispatch(event)));
  window.addEventListener("keydown", onKeyDown, { capture: true });
  const save = installSaveShortcut({ ...listening, save: (mode) => afterPaste(context, () => host.save(mode)) });
  const clipboard = installClipboardShortcuts({ ...listening, view: context });
  return () => {
    restoreShortcuts?.();
    window.removeEventListener("keydown", onKeyDown, { capture: true });
    save.dispose();
    clipboard.dispose();
  };
}
