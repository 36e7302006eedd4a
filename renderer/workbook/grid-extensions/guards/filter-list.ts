import type { Disposer } from "../../grid/index.ts";

const LIST = '[data-u-comp="sheets-filter-panel-values-container"]';
const BOX = '[data-u-comp="checkbox"]';

/** In the list of a filter's values, the text of an item ticks it like its box. That of a group opens it. */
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
