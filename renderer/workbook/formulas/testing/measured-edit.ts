import type { Page } from "playwright-core";

/** The time without changes after which the page is considered idle. */
const REST_MS = 3000;

/**
 * Enters a value, and returns the time until the page is idle and the longest time for which it didn't respond. Both
 * are in milliseconds.
 */
export async function measuredEdit(
  page: Page,
  address: string,
  content: string,
): Promise<{ readonly until: number; readonly longest: number }> {
  const nameBox = page.getByRole("textbox", { name: "名称框" });
  await nameBox.fill(address);
  await nameBox.press("Enter");
  await page.waitForTimeout(2000);
  const measured = await page.evaluateHandle(`(() => {
    const tasks = [], begun = performance.now();
    new PerformanceObserver((list) => tasks.push(...list.getEntries())).observe({ type: "longtask" });
    return { tasks, begun };
  })()`);
  await page.keyboard.type(content);
  await page.keyboard.press("Enter");
  const read = () =>
    measured.evaluate((value) => {
      const { tasks, begun } = value as { tasks: PerformanceEntry[]; begun: number };
      return {
        now: performance.now() - begun,
        until: Math.max(0, ...tasks.map(({ startTime, duration }) => startTime + duration - begun)),
        longest: Math.max(0, ...tasks.map(({ duration }) => duration)),
      };
    });
  let last = await read();
  while (last.now - last.until < REST_MS) {
    await page.waitForTimeout(200);
    last = await read();
  }
  return last;
}
