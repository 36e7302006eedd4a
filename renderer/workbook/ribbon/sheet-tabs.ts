/**
 * The gestures on the sheet tabs: a click shows the sheet, dragging moves or copies it, and a double click renames it.
 * The grid itself needs a press of half a second, ignores hidden sheets when it computes the new position, and can't
 * copy.
 */
import { IEditorBridgeService } from "@univerjs/sheets-ui";
import { flushSync } from "react-dom";
import { followPointer, IS_MAC } from "../../ui-kit/index.ts";
import type { Disposer, GridRuntime } from "../grid/index.ts";
import { send, sendCommand } from "./command.ts";
import { copySheetTo, moveSheet, nameSheet, SHEET_TAB } from "./commands/sheets.tsx";

const NAME = "[contenteditable]";

/** How many pixels a press must move to count as a drag rather than a click. */
const SLACK = 5;
/** The pause between two steps while a drag at the edge scrolls the tabs. */
const SCROLL_MS = 150;
const SCROLL_STEP = 8;

function tabOf(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>(SHEET_TAB) : null;
}

export function isSheetTab(target: EventTarget | null): boolean {
  return tabOf(target) !== null;
}

/** Whether people are selecting cells for the formula that they type. */
export function isPointingAtCells({ univer }: Pick<GridRuntime, "univer">): boolean {
  return univer.__getInjector().get(IEditorBridgeService).isForceKeepVisible();
}

export function followTabs(runtime: GridRuntime, grid: HTMLElement): Disposer {
  const { api } = runtime;
  const listening = new AbortController();

  /**
   * Shows a sheet, and returns whether it is visible. If another sheet is being renamed and its new name is invalid,
   * that one stays.
   */
  function show(sheetId: string): boolean {
    const name = grid.querySelector<HTMLElement>(`${SHEET_TAB} ${NAME}`);
    name?.blur();
    if (name?.isContentEditable) return false;
    const workbook = api.getActiveWorkbook();
    // The tabs are rendered immediately. Otherwise, the next gesture would still concern the previous sheet.
    if (workbook?.getActiveSheet().getSheetId() !== sheetId) flushSync(() => workbook?.setActiveSheet(sheetId));
    return true;
  }

  function press(event: PointerEvent): void {
    const tab = tabOf(event.target);
    const sheetId = tab?.dataset.id;
    if (!sheetId || event.button === 2) return;
    // The event is stopped only at the tab itself, since an open menu needs it to close.
    event.stopPropagation();
    tab.parentElement?.dispatchEvent(new PointerEvent(event.type, event));
    if (!tab.querySelector(NAME) && show(sheetId) && !isPointingAtCells(runtime)) drag(event, tab, sheetId);
  }

  function drag({ pointerId, clientX: from }: PointerEvent, tab: HTMLElement, sheetId: string): void {
    const tabs = [...grid.querySelectorAll<HTMLElement>(SHEET_TAB)];
    const own = tabs.indexOf(tab);
    let at = from;
    let isDragged = false;
    /** The position to which the tab would move: the number of tabs before it. */
    let place = own;
    function mark(): void {
      place = tabs.filter((other) => {
        const { x, width } = other.getBoundingClientRect();
        return x + width / 2 < at;
      }).length;
      for (const [index, { dataset }] of tabs.entries()) {
        if (index === place) dataset.drop = "before";
        else if (index === place - 1 && place === tabs.length) dataset.drop = "behind";
        else delete dataset.drop;
      }
    }
    function scroll(): void {
      const bar = tab.parentElement;
      const { left = 0, right = 0 } = bar?.getBoundingClientRect() ?? {};
      const deltaY = at < left ? -SCROLL_STEP : at > right ? SCROLL_STEP : 0;
      if (!isDragged || deltaY === 0) return;
      bar?.dispatchEvent(new WheelEvent("wheel", { deltaY }));
      mark();
    }
    const isCopied = ({ altKey, ctrlKey }: PointerEvent) => (IS_MAC ? altKey : ctrlKey);
    function move(event: PointerEvent): void {
      at = event.clientX;
      isDragged ||= Math.abs(at - from) > SLACK;
      if (!isDragged) return;
      tab.style.cursor = isCopied(event) ? "copy" : "grabbing";
      mark();
    }
    function drop(event: PointerEvent): void {
      const isMoved = place !== own && place !== own + 1;
      if (!isDragged || !(isMoved || isCopied(event))) return;
      const all = api.getActiveWorkbook()?.getSheets() ?? [];
      const others = all.map((sheet) => sheet.getSheetId()).filter((id) => isCopied(event) || id !== sheetId);
      const [next, last] = [tabs[place]?.dataset.id, tabs.at(-1)?.dataset.id];
      const order = next ? others.indexOf(next) : others.indexOf(last ?? "") + 1;
      send(isCopied(event) ? copySheetTo : moveSheet, order);
    }
    const scrolling = setInterval(scroll, SCROLL_MS);
    tab.addEventListener("pointerup", drop);
    followPointer({ currentTarget: tab, pointerId }, move, () => {
      clearInterval(scrolling);
      tab.removeEventListener("pointerup", drop);
      tab.style.cursor = "";
      for (const { dataset } of tabs) delete dataset.drop;
    });
  }

  function name({ target }: MouseEvent): void {
    const tab = tabOf(target);
    if (tab && !tab.querySelector(NAME) && !isPointingAtCells(runtime)) void sendCommand(nameSheet.id);
  }

  /** The sheet keeps its name. */
  function leave(event: KeyboardEvent): void {
    const name = event.target;
    if (event.key !== "Escape" || event.isComposing || !(name instanceof HTMLElement)) return;
    const sheet = api.getActiveWorkbook()?.getActiveSheet();
    if (!sheet || !name.matches(NAME) || !tabOf(name)) return;
    name.textContent = sheet.getSheetName();
    name.blur();
    event.stopPropagation();
  }

  grid.addEventListener("pointerdown", press, { capture: true, signal: listening.signal });
  grid.addEventListener("dblclick", name, { signal: listening.signal });
  grid.addEventListener("keydown", leave, { capture: true, signal: listening.signal });
  return () => listening.abort();
}
