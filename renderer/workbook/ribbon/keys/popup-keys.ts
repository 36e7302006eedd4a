/** Makes the grid's popups below a cell work by keys: the list of a validation rule, a column's filter, and notes. */
import { SheetsNotePopupService } from "@univerjs/sheets-note-ui";
import { type GridRuntime, hasOpenPopup } from "../../grid/index.ts";

const part = (name: string) => `[data-u-comp="${name}"]`;
/** The choices of a validation list, without the link below them that opens the rule. */
const CHOICE = `${part("sheets-dropdown-list")} div.univer-cursor-pointer`;
const APPLY_FILTER = `${part("sheets-filter-panel-footer")} span > button:last-child`;

/** The action for a key in an open popup. Undefined if the key has none there. */
export function popupKey({ univer, api }: GridRuntime, event: KeyboardEvent): (() => unknown) | undefined {
  const { key, target } = event;
  if (event.ctrlKey || event.metaKey || event.shiftKey || event.altKey) return undefined;
  const isIn = (name: string) => target instanceof Element && target.closest(part(name)) !== null;
  const apply = document.querySelector<HTMLButtonElement>(APPLY_FILTER);
  // If a list is open in the form, Escape only closes the list.
  if (apply && key === "Escape" && !hasOpenPopup())
    return () => api.executeCommand("sheet.operation.close-filter-panel");
  if (isIn("sheets-filter-panel")) {
    const isField = target instanceof HTMLInputElement && target.type === "text";
    return apply && key === "Enter" && isField ? () => apply.click() : undefined;
  }
  if (isIn("note-textarea"))
    return key === "Escape" ? () => univer.__getInjector().get(SheetsNotePopupService).hidePopup(true) : undefined;
  // The list also opens while people type in the cell, which needs these keys itself.
  const choices = [...document.querySelectorAll<HTMLElement>(CHOICE)];
  if (choices.length === 0 || api.getActiveWorkbook()?.isCellEditing()) return undefined;
  return listKey(choices, key, () => api.executeCommand("sheet.operation.hide-data-validation-dropdown", {}));
}

function listKey(choices: readonly HTMLElement[], key: string, close: () => void): (() => void) | undefined {
  const now = choices.findIndex((choice) => choice.hasAttribute("data-highlighted"));
  if (key === "Escape") return close;
  if (key === "Enter") return () => (choices[now] ? choices[now].click() : close());
  if (key !== "ArrowDown" && key !== "ArrowUp") return undefined;
  // The arrow keys start from the item that the cell contains.
  const from = now < 0 ? choices.findIndex((choice) => choice.querySelector("svg")) : now;
  const to = from + (key === "ArrowDown" ? 1 : -1);
  const next = choices[Math.min(Math.max(to, 0), choices.length - 1)];
  return () => {
    if (!next) return;
    for (const choice of choices) choice.toggleAttribute("data-highlighted", choice === next);
    next.scrollIntoView({ block: "nearest" });
  };
}
