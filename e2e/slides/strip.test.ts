import { afterAll, expect, test } from "vitest";
import { dialogClosed, pickPath, type SlidesEditor } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";
import { testHome } from "../driver/test-home.ts";
import { letteredDeck, savedDeck, thumbnail } from "./slide-list.ts";

afterAll(endSlides);

/** Drags a row to the upper edge of another one. */
async function dragBefore(editor: SlidesEditor, from: number, to: number): Promise<void> {
  await thumbnail(editor, from).hover();
  await editor.window.mouse.down();
  const { x = 0, y = 0 } = (await thumbnail(editor, to).boundingBox()) ?? {};
  await editor.window.mouse.move(x + 90, y + 8, { steps: 4 });
}

test("each command of the strip changes the saved order as it says, in one step", async () => {
  const editor = await openNextDeck(letteredDeck("ABCDE", { layouts: [{}, { name: "Two Content" }] }));
  const pick = (number: number, ...modifiers: ("Shift" | "ControlOrMeta")[]) =>
    thumbnail(editor, number).click({ modifiers });
  const drop = async () => {
    await dragBefore(editor, 4, 1);
    await editor.window.mouse.up();
  };
  const commands: [act: () => Promise<unknown>, letters: string][] = [
    [() => editor.press("Delete"), "ACE"],
    [() => editor.press("ControlOrMeta+d"), "ABCDBDE"],
    [() => editor.press("ControlOrMeta+m", "ControlOrMeta+m"), "ABCD__E"],
    [() => editor.press("ControlOrMeta+Shift+ArrowDown"), "ACEBD"],
    [() => editor.press("Home", "Shift+ArrowDown", "Shift+ArrowDown", "Delete"), "DE"],
    [drop, "BDACE"],
    [() => pick(2, "Shift").then(() => editor.press("Backspace")), "AE"],
  ];
  for (const [act, letters] of commands) {
    await pick(1);
    await pick(2);
    await pick(4, "ControlOrMeta");
    await act();
    expect((await savedDeck(editor)).letters).toBe(letters);
    for (const _ of letters.match(/_/g) ?? [letters]) await editor.press("ControlOrMeta+z");
    await expect.poll(() => editor.page.getByRole("treeitem").count()).toBe(5);
    expect((await savedDeck(editor)).letters).toBe("ABCDE");
  }

  await dragBefore(editor, 5, 1);
  await editor.press("Escape");
  await editor.window.mouse.up();
  await editor.press("ControlOrMeta+a", "Delete", "Escape");
  await thumbnail(editor, 2).click({ button: "right" });
  await editor.choose("隐藏幻灯片");
  await thumbnail(editor, 2).getByTitle("已隐藏，放映时跳过").waitFor();
  await editor.button("重置").click();
  await editor.button("版式").click();
  await editor.page.getByRole("option", { name: "两栏内容" }).click();
  const { slides, letters } = await savedDeck(editor);
  expect(letters).toBe("ABCDE");
  expect(slides.map(({ xml }) => xml.includes('show="0"'))).toEqual([false, true, false, false, false]);
  expect(slides.map(({ xml }) => xml.includes('x="1270000"'))).toEqual([true, false, true, true, true]);
  expect(slides.map(({ rels }) => rels.includes("slideLayout1.xml"))).toEqual([true, false, true, true, true]);
});

test("an element that is inserted from the slide list is selected for the next keys, and undoing a deletion shows the slide", async () => {
  const home = testHome();
  const editor = await openNextDeck(letteredDeck("ABC"));
  const { page } = editor;
  const press = (name: string) => editor.button(name).click();
  const inserts: Readonly<Record<string, () => Promise<unknown>>> = {
    table: async () => {
      const cell = page.getByRole("textbox", { name: "幻灯片文字" });
      await press("表格");
      await page.getByRole("option", { name: "3 行 × 4 列" }).click();
      // In a new table, the first cell is ready for typing.
      await cell.waitFor();
      await editor.press("Escape");
      await cell.waitFor({ state: "detached" });
    },
    chart: () => press("图表").then(() => page.getByRole("option", { name: "簇状柱形图", exact: true }).dblclick()),
    picture: async () => {
      const picture = home.write("a.png", await thumbnail(editor, 1).screenshot());
      await press("图片");
      await pickPath(editor.window, picture);
    },
    icon: async () => {
      await press("图标");
      await page.getByRole("dialog").getByRole("option").first().dblclick();
    },
    zoom: async () => {
      await press("幻灯片缩放定位");
      await page.getByRole("dialog").getByRole("option", { name: "幻灯片 1" }).dblclick();
    },
  };
  for (const [name, insert] of Object.entries(inserts)) {
    await thumbnail(editor, 2).click();
    await editor.tab("插入");
    await insert();
    await expect.poll(() => page.getByTestId("selection").textContent(), { message: name }).not.toBe("");
    await dialogClosed(page);
    await editor.hasKeys();
    await editor.press("Delete");
    await expect.poll(() => page.getByTestId("selection").textContent(), { message: name }).toBe("");
    expect((await savedDeck(editor)).letters, name).toBe("ABC");
    expect((await savedDeck(editor)).slides[1]?.xml, name).not.toMatch(/<p:(pic|graphicFrame)>|转到第/);
  }

  // The second key is pressed before the page knows that the slide was deleted.
  await thumbnail(editor, 3).click();
  await Promise.all(["Delete", "ControlOrMeta+z"].map((key) => editor.window.keyboard.press(key)));
  await page.getByText("第 3 张，共 3 张").waitFor();
  await thumbnail(editor, 3).waitFor();
  expect((await savedDeck(editor)).letters).toBe("ABC");
});

test("sections are added, renamed, filled by dragging, folded, moved and removed", async () => {
  const editor = await openNextDeck(letteredDeck("ABCD"));
  const heading = (name: string) => editor.page.getByRole("treeitem", { name, exact: true });
  const onHeading = async (name: string, command: string) => {
    await heading(name).click({ button: "right" });
    await editor.choose(command);
  };
  const name = async (text: string) => {
    await editor.page.getByLabel("节名称").fill(text);
    await editor.press("Enter");
    await heading(text).waitFor();
  };
  await thumbnail(editor, 3).click({ button: "right" });
  await editor.choose("新增节");
  await name("正文");
  await onHeading("默认节", "重命名节");
  await name("开场");
  await dragBefore(editor, 1, 3);
  await editor.window.mouse.up();
  expect((await savedDeck(editor)).sections).toEqual(["开场:B", "正文:ACD"]);

  await heading("正文").click();
  await thumbnail(editor, 2).waitFor({ state: "detached" });
  await onHeading("正文", "向上移动节");
  expect(await savedDeck(editor)).toMatchObject({ letters: "ACDB", sections: ["正文:ACD", "开场:B"] });
  await onHeading("正文", "删除节");
  expect((await savedDeck(editor)).sections).toEqual(["开场:ACDB"]);
  await onHeading("开场", "删除所有节");
  expect(await savedDeck(editor)).toMatchObject({ letters: "ACDB", sections: [] });
});

test("of a long deck only the slides in sight are drawn, as thumbnails or as an outline", async () => {
  const editor = await openNextDeck(letteredDeck(`${"A".repeat(199)}Z`));
  await thumbnail(editor, 1).click();
  await editor.press("End");
  await thumbnail(editor, 200).waitFor();
  await expect.poll(() => editor.page.getByRole("tree").locator("canvas").count()).toBeLessThan(12);
  await editor.tab("视图");
  await editor.button("大纲视图").click();
  await editor.page.getByRole("treeitem", { name: "200 Z" }).waitFor();
});
