import { findBrowser } from "@quorvel/desktop";
import { chromium } from "playwright-core";
import { coverOf, PAGE } from "./painting.ts";

/** Draws the first screen of web pages with the installed browser. The keys of both maps are the templates' ids. */
export async function webPageCovers(pages: ReadonlyMap<string, string>): Promise<Map<string, Buffer>> {
  const browser = await chromium.launch({ executablePath: findBrowser() });
  try {
    const page = await browser.newPage({ viewport: { width: PAGE.w, height: PAGE.h } });
    // The time is fixed, so that a countdown looks the same in every build.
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
