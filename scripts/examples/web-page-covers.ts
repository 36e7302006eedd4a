import { findBrowser } from "@quorvel/desktop";
import { chromium } from "playwright-core";
import { coverOf, PAGE } from "./painting.ts";

/** How web pages look at first, as the browser of this machine draws them. By their templates' ids. */
export async function webPageCovers(pages: ReadonlyMap<string, string>): Promise<Map<string, Buffer>> {
  const browser = await chromium.launch({ executablePath: findBrowser() });
  try {
    const page = await browser.newPage({ viewport: { width: PAGE.w, height: PAGE.h } });
    // A countdown stands still, so that every build makes the same pictures.
    await page.clock.setFixedTime(0);
    const covers = new Map<string, Buffer>();
    for (const [id, html] of pages) {
      await page.setContent(html);
      covers.set(id, await coverOf(await page.screenshot({ animations: "disabled" })));
    }
    return covers;
  } finally {
    await browser.close();
  }
}
