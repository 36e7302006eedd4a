import type { Disposer } from "../../grid/index.ts";

const LIST = '[data-u-comp="sheets-filter-panel-values-container"]';
const BOX = '[data-u-comp="checkbox"]';

/**
 * In a filter's list of values, a click on an item's text toggles its checkbox. A click on a group's text opens the
 * group.
 */
export function tickFilterItemsByText(): Disposer {
  function tick({ target }: MouseEvent): void {
    if (!(target instanceof Element) || !target.closest(LIST) || target.closest(`${BOX}, a, input, svg`)) return;
    const item = target.closest(`${LIST} div:has(> ${BOX})`);
    const box = item?.querySelector<HTMLElement>(`:scope > ${BOX}`);
    if (box && box === item?.firstElementChild) box.click();
  }
  document.addEventListener("click", tick, true);
  return () => document.removeEventListener("click", tick, true);
}
