import { expect, test } from "vitest";
import { openWorkbookPage, type WorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;
const record = (row: number, region: string, units: number) =>
  `<row r="${row}">${text(`A${row}`, region)}<c r="B${row}"><v>${units}</v></c></row>`;
const ROWS = [
  `<row r="1">${text("A1", "Region")}${text("B1", "Units")}</row>`,
  ...[record(2, "East", 1), record(3, "West", 2), record(4, "North", 4)],
];

/** The position of the pivot table's first heading. */
const HEADING = { x: 46 + 20, y: 20 + 2 * 20 + 10 };

/** The hint that appears when the pointer is on the heading. */
async function hintOf({ page }: WorkbookPage): Promise<string> {
  const canvas = page.locator("canvas[id^=univer-sheet-main-canvas]");
  const said = await canvas.getAttribute("title");
  if (said) return said;
  const { x = 0, y = 0 } = (await canvas.boundingBox()) ?? {};
  await page.mouse.move(x + HEADING.x, y + HEADING.y + 100);
  await page.mouse.move(x + HEADING.x, y + HEADING.y, { steps: 3 });
  return "";
}

/** Clicks the filter's button, which is at the end of the heading. */
async function pressFunnel({ page }: WorkbookPage): Promise<void> {
  const canvas = page.locator("canvas[id^=univer-sheet-main-canvas]");
  const { x = 0, y = 0 } = (await canvas.boundingBox()) ?? {};
  for (let right = HEADING.x; right < 400; right += 8) {
    await page.mouse.move(x + right, y + HEADING.y);
    if ((await canvas.evaluate(({ style }) => style.cursor)) === "pointer")
      return page.mouse.click(x + right, y + HEADING.y);
  }
  throw new Error("Nothing in the heading can be pressed.");
}

test("the heading of a pivot table says what a slicer hides, also after the file was opened again", async () => {
  const made = await openWorkbookPage({
    bytes: smallWorkbook([{ name: "Sales", rows: ROWS.join("") }]),
    name: "a.xlsx",
  });
  const { page } = made;
  await made.untilOpen();
  await page.getByRole("tab", { name: "插入", exact: true }).click();
  await page.getByRole("button", { name: "数据透视表" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "确定" }).click();
  await page.getByText("透视表1", { exact: true }).last().waitFor();
  await made.save();
  await page.getByRole("tab", { name: "数据透视表", exact: true }).click();
  await page.getByRole("button", { name: "插入切片器" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Region" }).click();
  await page.getByRole("checkbox", { name: "West" }).click();
  const says = expect.stringContaining("“Region”不显示：West");
  await expect.poll(() => hintOf(made)).toEqual(says);
  await made.save();
  expect(made.problems).toEqual([]);

  const again = await openWorkbookPage({ bytes: made.host.saved.at(-1) ?? new Uint8Array(), name: "b.xlsx" });
  await again.untilOpen();
  await again.page.getByText("透视表1", { exact: true }).last().click();
  await expect.poll(() => hintOf(again)).toEqual(says);
  const slicer = again.page.getByRole("region", { name: "切片器：Region" });
  await pressFunnel(again);
  await slicer.waitFor();
  await pressFunnel(again);
  await slicer.waitFor({ state: "detached" });
  await again.goTo("A3");
  await again.page.getByRole("tab", { name: "数据透视表", exact: true }).click();
  await again.page.getByRole("button", { name: "刷新", exact: true }).click();
  await again.page.getByText("其中“Region”有筛选").first().waitFor();
  expect(again.problems).toEqual([]);
  await Promise.all([made.close(), again.close()]);
});

test("a pivot field stays grouped when it is moved to another axis", async () => {
  const made = await openWorkbookPage({ bytes: smallWorkbook([{ rows: ROWS.join("") }]), name: "a.xlsx" });
  const { page } = made;
  await made.untilOpen();
  await page.getByRole("tab", { name: "插入", exact: true }).click();
  await page.getByRole("button", { name: "数据透视表" }).click();
  const choose = async (label: string, option: string) => {
    await page.getByRole("combobox", { name: label, exact: true }).click();
    await page.getByRole("option", { name: option, exact: true }).click();
  };
  const chipIn = (zone: string) =>
    page
      .getByRole("dialog")
      .getByRole("region", { name: zone, exact: true })
      .getByRole("button", { name: /^Region/ });
  await chipIn("行").click();
  await choose("分组", "按月");
  await choose("移到", "列");
  await expect.poll(() => chipIn("列").textContent()).toContain("按月");
  await made.close();
});
