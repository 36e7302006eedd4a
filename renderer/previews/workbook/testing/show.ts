/**
 * Saves pictures of previews: `npx tsx renderer/previews/workbook/testing/show.ts FOLDER WORKBOOK... [--dark]
 * [--sheets=3]`.
 */
import { mkdirSync, readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { previewBrowser } from "./page.ts";

const options = process.argv.slice(2).filter((word) => word.startsWith("--"));
const [folder = ".", ...paths] = process.argv.slice(2).filter((word) => !word.startsWith("--"));
const most = Number(options.find((one) => one.startsWith("--sheets="))?.slice(9) ?? 1);
mkdirSync(folder, { recursive: true });
const browser = await previewBrowser();
for (const path of paths) {
  const name = basename(path);
  const start = performance.now();
  const { page, problems } = await browser.open(name, readFileSync(path), {
    ...(options.includes("--dark") && { theme: "dark" }),
  });
  await page.getByRole("toolbar").waitFor();
  await page
    .locator("[role=status]")
    .waitFor({ state: "detached", timeout: 60_000 })
    .catch(() => undefined);
  const time = Math.round(performance.now() - start);
  const isDocument = (await page.locator("iframe").count()) > 0;
  await page.waitForTimeout(300);
  await page.screenshot({ path: join(folder, `${name}.png`) });
  const tabs = page.getByRole("tab");
  for (let at = 1; at < Math.min(most, await tabs.count()); at++) {
    await tabs.nth(at).click();
    await page.waitForTimeout(200);
    await page.screenshot({ path: join(folder, `${name}.${at + 1}.png`) });
  }
  console.log(
    `${time} ms\t${isDocument ? "document" : "grid"}\t${name}${problems.length > 0 ? `\n  ${problems.join("\n  ")}` : ""}`,
  );
  await page.close();
}
await browser.close();
