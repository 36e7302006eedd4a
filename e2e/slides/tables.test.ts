import { afterAll, expect, test } from "vitest";
import { buildDeck, shapeXml } from "../../pptx-runtime/testing/index.ts";
import type { SlidesEditor } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";

afterAll(endSlides);

/** The position of a cell in a new table with 3 rows and 4 columns. */
const cell = (row: number, col: number) => [228 + 168 * col, 226 + 44 * row] as const;

async function withNewTable(): Promise<SlidesEditor> {
  const editor = await openNextDeck(buildDeck({ slides: [""] }));
  await editor.tab("插入");
  await editor.button("表格").click();
  await editor.page.getByRole("option", { name: "3 行 × 4 列" }).click();
  await editor.button("分布列").waitFor();
  return editor;
}

async function savedTable(editor: SlidesEditor) {
  const xml = (await editor.save())("ppt/slides/slide1.xml");
  const cells = xml
    .split("<a:tr ")
    .slice(1)
    .map((row) => row.split(/(?=<a:tc[ >])/).slice(1));
  const points = (pattern: RegExp) => Array.from(xml.matchAll(pattern), ([, emu]) => Math.round(Number(emu) / 12_700));
  const where = (part: string) =>
    cells.flatMap((row, r) => row.flatMap((one, c) => (one.includes(part) ? `${r}${c}` : []))).join(" ");
  return { xml, where, widths: points(/<a:gridCol w="(\d+)"/g), heights: points(/<a:tr h="(\d+)"/g) };
}

test("text that is typed with Tab faster than the table answers still goes into the right cells", async () => {
  const editor = await withNewTable();
  await editor.click(cell(0, 0));
  await editor.page.getByRole("textbox", { name: "幻灯片文字" }).waitFor();
  for (const text of ["a", "b", "c", "d", "e", "f", "g"]) {
    await editor.window.keyboard.type(text);
    await editor.window.keyboard.press("Tab");
  }
  await editor.window.keyboard.type("h");
  await editor.window.mouse.click(...(await editor.onScreen([40, 500])));
  await expect.poll(async () => (await savedTable(editor)).where("<a:t>")).toBe("00 01 02 03 10 11 12 13");
  await editor.button("分布列").waitFor({ state: "hidden" });
});

test("chosen cells are formatted, merged, split and cleared, and the others left alone", async () => {
  const editor = await withNewTable();
  const click = (name: string) => () => editor.button(name).click();
  const red = async (name: string) => {
    await editor.button(name).click();
    await editor.page.getByRole("option", { name: "红色", exact: true }).click();
  };
  const menu = (name: string, ...path: string[]) => click(name)().then(() => editor.choose(...path));
  await editor.click(cell(1, 0));
  await editor.page.getByRole("textbox", { name: "幻灯片文字" }).waitFor();
  await editor.press("a", "Tab", "b", "Tab", "c");
  await expect.poll(async () => (await savedTable(editor)).where("<a:t>")).toBe("10 11 12");
  // The drag begins inside the text that is being edited.
  await editor.drag(cell(1, 2), cell(1, 1));

  const steps: [act: () => Promise<unknown>, part: string, cells: string][] = [
    [() => editor.press("ControlOrMeta+b"), ' b="1"', "11 12"],
    [() => editor.press("ControlOrMeta+b"), ' b="1"', ""],
    [click("右对齐"), 'algn="r"', "11 12"],
    [click("底端对齐"), 'anchor="b"', "11 12"],
    [() => red("框线颜色"), "<a:lnL", "11 12"],
    [() => menu("边框", "框线粗细", "3 磅"), 'w="38100"', "11 12"],
    [() => menu("边框", "无框线"), "FF0000", ""],
    [() => red("底纹"), "FF0000", "11 12"],
    [click("合并单元格"), 'gridSpan="2"', "11"],
    [click("向右合并"), "hMerge", "12 13"],
    [click("拆分单元格"), "hMerge", ""],
    [click("向下合并"), "vMerge", "21"],
    [() => editor.press("Delete"), "<a:t>b", ""],
    [() => editor.press("d"), "<a:t>d", "11"],
    [() => editor.page.getByRole("option", { name: "黑色网格" }).click(), "FF0000", ""],
  ];
  for (const [act, part, cells] of steps) {
    await act();
    expect((await savedTable(editor)).where(part), part).toBe(cells);
  }
  await expect.poll(() => editor.button("在下方插入行").isDisabled()).toBe(true);
  await editor.button("标题行").click();
  expect((await savedTable(editor)).xml).toMatch(/firstRow="1".*<a:t>a</);
});

test("rows and columns are resized, added and deleted, each time in one step", async () => {
  const editor = await withNewTable();
  const undo = () => editor.press("ControlOrMeta+z");
  const byMenu = (at: readonly [number, number], ...path: string[]) =>
    editor.click(at, { button: "right" }).then(() => editor.choose(...path));
  const steps: [act: () => Promise<unknown>, widths: number[], heights: number[]][] = [
    [() => editor.drag([312, 226], [352, 226]), [208, 128, 168, 168], [44, 44, 44]],
    [undo, [168, 168, 168, 168], [44, 44, 44]],
    [() => editor.drag([312, 226], [900, 226]), [324, 12, 168, 168], [44, 44, 44]],
    [() => editor.drag([228, 292], [228, 322]), [324, 12, 168, 168], [44, 74, 44]],
    [() => editor.button("分布列").click(), [168, 168, 168, 168], [44, 74, 44]],
    [() => byMenu(cell(1, 1), "插入", "在上方插入行"), [168, 168, 168, 168], [44, 74, 74, 44]],
    [() => editor.button("在右侧插入列").click(), [134, 134, 134, 134, 134], [44, 74, 74, 44]],
    [undo, [168, 168, 168, 168], [44, 74, 74, 44]],
    [
      () => editor.drag(cell(0, 0), cell(1, 1)).then(() => byMenu(cell(0, 0), "删除", "删除行")),
      [168, 168, 168, 168],
      [74, 44],
    ],
    [() => editor.button("在下方插入行").dblclick(), [168, 168, 168, 168], [74, 44, 44, 44]],
    [
      () =>
        undo()
          .then(() => savedTable(editor))
          .then(undo),
      [168, 168, 168, 168],
      [74, 44],
    ],
    [() => byMenu(cell(0, 3), "删除", "删除列"), [168, 168, 168], [74, 44]],
    [
      () =>
        editor.page
          .getByRole("spinbutton", { name: "行高" })
          .fill("2.54")
          .then(() => editor.press("Enter")),
      [168, 168, 168],
      [72, 72],
    ],
  ];
  for (const [act, widths, heights] of steps) {
    await act();
    const saved = await savedTable(editor);
    expect([saved.widths, saved.heights]).toEqual([widths, heights]);
  }

  await editor.button("删除").click();
  await editor.choose("删除表格");
  await editor.tab("插入");
  await editor.button("表格").click();
  await editor.button("插入表格…").click();
  await editor.page.getByRole("spinbutton", { name: "行数" }).fill("20");
  await editor.press("Enter");
  await editor.button("分布列").waitFor();
  expect((await savedTable(editor)).heights).toEqual(Array(20).fill(16));
});

test("a new table takes the place of an empty content placeholder, in one step", async () => {
  const content = shapeXml({ id: 2, placeholder: 'idx="1"', box: [1219200, 1524000, 6096000, 3810000] });
  const editor = await openNextDeck(buildDeck({ slides: [content] }));
  await editor.tab("插入");
  await editor.button("表格").click();
  await editor.page.getByRole("option", { name: "2 行 × 3 列" }).click();
  await editor.button("分布列").waitFor();
  const { xml, widths } = await savedTable(editor);
  expect(xml).toMatch(/<p:xfrm><a:off x="1219200" y="1524000"\/>/);
  expect([xml.includes("<p:ph"), widths]).toEqual([false, [160, 160, 160]]);
  await editor.press("ControlOrMeta+z");
  expect((await savedTable(editor)).xml).toMatch(/<p:ph idx="1"\/>(?!.*<a:tbl>)/);
});
