import type { Frame, Locator, Page } from "playwright-core";
import { isWorkbookOpen } from "../../renderer/workbook/testing/opened.ts";
import type { Chat } from "./chat.ts";
import { until } from "./waiting.ts";
import { pickPath, pointAt } from "./window.ts";

type InWindow = Pick<Chat, "window">;

/** The visible workbook. There may be another hidden page, which is loaded in advance. */
export function shownWorkbook({ window }: InWindow): Promise<Frame> {
  return until("a workbook in the panel", () => findShown(window));
}

/** Waits until the workbook with this name is visible. */
export function workbookInPanel({ window }: InWindow, name: string): Promise<Frame> {
  return until(`${name} in the panel`, () => findShown(window, (frame) => isWorkbookOpen(frame, name)));
}

/** Waits until the workbook with this name is visible and receives the keyboard input. */
export async function workbookWithKeys(chat: InWindow, name: string): Promise<Frame> {
  const workbook = await workbookInPanel(chat, name);
  await gridHasKeys(workbook);
  return workbook;
}

/**
 * Waits until the grid receives the keyboard input. It takes a moment after the workbook was shown or a question was
 * answered.
 */
export function gridHasKeys(workbook: Frame): Promise<void> {
  return workbook.locator("main [contenteditable=true]:focus").waitFor({ state: "attached" });
}

async function findShown(window: Page, isMeant = async (_: Frame) => true): Promise<Frame | undefined> {
  for (const frame of window.mainFrame().childFrames()) {
    const isShown = async () => (await (await frame.frameElement()).isVisible()) && isMeant(frame);
    if (frame.url().includes("/xlsx-native.html") && (await isShown().catch(() => false))) return frame;
  }
  return undefined;
}

/** Inserts the recommended column chart for the selected cells. Returns the new chart, which is selected. */
export async function insertColumnChart(page: Page): Promise<Locator> {
  const tab = page.getByRole("tab", { name: "插入" });
  await pointAt(tab);
  await tab.click();
  await page.getByRole("button", { name: "推荐的图表", exact: true }).click();
  return chooseColumnChart(page);
}

/** Chooses the column chart in the open dialog with recommended charts. Returns the new chart, which is selected. */
export async function chooseColumnChart(page: Page): Promise<Locator> {
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^柱形图/ })
    .click();
  const chart = page.locator("[data-visual][aria-current=true]");
  await chart.waitFor();
  return chart;
}

/** Opens a file with the workbook's own File menu. */
export async function openFromWorkbook(workbook: Frame, window: Page, path: string): Promise<void> {
  const menu = workbook.getByRole("button", { name: "文件", exact: true });
  await pointAt(menu);
  await menu.click();
  await workbook.getByRole("menuitem", { name: "打开…" }).click();
  await pickPath(window, path);
}
