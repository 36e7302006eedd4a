import type { Frame, Page } from "playwright-core";

/**
 * Whether the page shows this workbook and is ready for it. Its lists, filters and rules only come with the rest of the
 * file, a moment after the first cells. That it has opened is only said until there is other news.
 */
export function isWorkbookOpen(page: Page | Frame, name: string): Promise<boolean> {
  return page.evaluate<boolean>(`document.title.replace("（已恢复）", "") === ${JSON.stringify(name)} &&
    !["正在打开…", "Opening…"].includes(document.querySelector("[data-testid=status]")?.textContent) &&
    performance.getEntriesByType("mark").findLast(({ name }) => name.startsWith("workbook "))?.name !== "workbook shown"`);
}
