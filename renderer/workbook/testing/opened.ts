import type { Frame, Page } from "playwright-core";

/**
 * Whether the page shows this workbook and has loaded all of it. Its lists, filters and rules are loaded a moment after
 * the first cells. The page's message about this isn't checked, since later messages replace it.
 */
export function isWorkbookOpen(page: Page | Frame, name: string): Promise<boolean> {
  return page.evaluate<boolean>(`document.title.replace("（已恢复）", "") === ${JSON.stringify(name)} &&
    !["正在打开…", "Opening…"].includes(document.querySelector("[data-testid=status]")?.textContent) &&
    performance.getEntriesByType("mark").findLast(({ name }) => name.startsWith("workbook "))?.name !== "workbook shown"`);
}
