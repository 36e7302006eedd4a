/** Draws the page with a workbook: `npx tsx renderer/workbook/testing/show.ts WORKBOOK PICTURE.png [dark]`. */
import { closeBrowser, openWorkbookPage } from "./page.ts";

const [path, picture = "workbook.png", theme] = process.argv.slice(2);
const { page, problems } = await openWorkbookPage({
  ...(path && path !== "-" && { path }),
  theme: theme === "dark" ? "dark" : "light",
});
await page
  .locator("canvas")
  .first()
  .waitFor()
  .catch(() => console.log("No grid was drawn."));
await page.waitForTimeout(2500);
await page.screenshot({ path: picture });
if (problems.length > 0) console.log(problems.join("\n"));
await closeBrowser();
