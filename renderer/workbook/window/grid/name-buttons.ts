import { defineMessages } from "../../../ui-kit/index.ts";

const t = defineMessages({
  addSheet: ["新建工作表", "New Sheet"],
  allSheets: ["所有工作表", "All Sheets"],
  scrollBack: ["向前滚动工作表标签", "Scroll Sheet Tabs Back"],
  scrollOn: ["向后滚动工作表标签", "Scroll Sheet Tabs On"],
  stopCalculating: ["停止计算", "Stop Calculating"],
});

const SHEET_BUTTON = '[data-u-comp="sheet-bar-append-button"]';
const TRIGGER = '[data-slot="dropdown-menu-trigger"]';

/** Adds accessible names to the grid's buttons, which only have icons. */
export function nameGridButtons(container: HTMLElement): void {
  const observer = new MutationObserver(() => {
    const names = [t.addSheet(), t.scrollBack(), t.scrollOn()];
    container.querySelectorAll(`${SHEET_BUTTON}:not(${TRIGGER} *)`).forEach((button, at) => {
      button.setAttribute("aria-label", names[at] ?? "");
    });
    for (const icon of container.querySelectorAll(`${TRIGGER} > ${SHEET_BUTTON}`)) nameTrigger(icon);
    for (const button of container.querySelectorAll(".univer-w-40 + button"))
      button.setAttribute("aria-label", t.stopCalculating());
  });
  observer.observe(container, { childList: true, subtree: true });
}

/** Names the element around a button, since that opens the menu, also by keyboard. */
function nameTrigger(icon: Element): void {
  icon.toggleAttribute("inert", true);
  const trigger = icon.parentElement;
  trigger?.setAttribute("role", "button");
  trigger?.setAttribute("tabindex", "0");
  trigger?.setAttribute("aria-label", t.allSheets());
}
