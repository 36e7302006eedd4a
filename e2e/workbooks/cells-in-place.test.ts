import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const rows = Array.from({ length: 60 }, (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>7</v></c></row>`).join("");
/** The sizes of cells and headings in a new workbook. */
const [CELL, HEADINGS] = [
  { width: 64, height: 20 },
  { width: 46, height: 20 },
];

async function open(after = "") {
  const opened = await openWorkbookPage({ bytes: smallWorkbook([{ rows, after }]), name: "a.xlsx" });
  await opened.untilOpen();
  const canvas = await opened.page.locator("canvas[id^=univer-sheet-main-canvas]").boundingBox();
  if (!canvas) throw new Error("There is no grid.");
  return { ...opened, canvas };
}

test("the cell editor moves with its cell when the sheet is scrolled, and is cut off at the headings", async () => {
  const { page, goTo, canvas, problems, close } = await open();
  await goTo("C8");
  await page.keyboard.type("12");
  const field = page.locator(".univer-z-10", { has: page.locator("canvas") }).first();
  const top = async () => Math.round(((await field.boundingBox())?.y ?? 0) - canvas.y);
  await expect.poll(top).toBeGreaterThan(100);
  const before = await top();
  await field.hover();
  await page.mouse.wheel(0, CELL.height);
  await expect.poll(top).toBe(before - CELL.height);
  await page.mouse.move(canvas.x + 400, canvas.y + 300);
  await page.mouse.wheel(0, 2 * CELL.height);
  await expect.poll(top).toBe(before - 3 * CELL.height);
  await page.mouse.wheel(0, 4.5 * CELL.height);
  const cut = () => field.evaluate(({ style }) => Number.parseFloat(style.clipPath.replace("inset(", "")));
  await expect.poll(async () => (await top()) + (await cut())).toBe(HEADINGS.height);
  await page.keyboard.press("Enter");
  expect(problems).toEqual([]);
  await close();
});

test("the icons of a conditional format are drawn as soon as the workbook is open", async () => {
  const values = [0, 33, 67].map((value) => `<cfvo type="percent" val="${value}"/>`).join("");
  const { page, canvas, problems, close } = await open(
    `<conditionalFormatting sqref="A2"><cfRule type="iconSet" priority="1"><iconSet>${values}</iconSet></cfRule></conditionalFormatting>`,
  );
  /** A screenshot of the left of a cell in the first column, without the lines around it. */
  const besideNumber = (row: number) =>
    page.screenshot({
      clip: {
        x: canvas.x + HEADINGS.width + 2,
        y: canvas.y + HEADINGS.height + row * CELL.height + 3,
        width: 20,
        height: 14,
      },
    });
  await expect.poll(async () => (await besideNumber(1)).equals(await besideNumber(4))).toBe(false);
  expect((await besideNumber(3)).equals(await besideNumber(4))).toBe(true);
  expect(problems).toEqual([]);
  await close();
});

test("after a sheet is switched to right-to-left, its numbers are drawn at the right of their cells at once", async () => {
  const { page, canvas, problems, close } = await open();
  await page.getByRole("tab", { name: "视图", exact: true }).click();
  await page.getByRole("button", { name: "从右到左显示" }).click();
  /** A screenshot of the left half of a cell in the second row, without the lines around it. */
  const halfOf = (column: number) =>
    page.screenshot({
      clip: {
        x: canvas.x + canvas.width - HEADINGS.width - (column + 1) * CELL.width + 4,
        y: canvas.y + HEADINGS.height + CELL.height + 4,
        width: CELL.width / 2 - 4,
        height: CELL.height - 8,
      },
    });
  await expect.poll(async () => (await halfOf(0)).equals(await halfOf(3))).toBe(true);
  expect(problems).toEqual([]);
  await close();
});
