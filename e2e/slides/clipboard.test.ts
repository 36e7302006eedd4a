import { afterAll, expect, test } from "vitest";
import { type Box, buildDeck, shapeXml, tableXml } from "../../pptx-runtime/testing/index.ts";
import { EMU_PER_PT } from "../../shared/index.ts";
import { nextEditor, type SlidesEditor, startSlides } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";
import { testHome } from "../driver/test-home.ts";
import { letteredDeck, savedDeck, thumbnail } from "./slide-list.ts";

afterAll(endSlides);

const [CUT, COPY, PASTE] = ["ControlOrMeta+x", "ControlOrMeta+c", "ControlOrMeta+v"];
const at = (...[x, y, w, h]: Box): Box => [x * EMU_PER_PT, y * EMU_PER_PT, w * EMU_PER_PT, h * EMU_PER_PT];

async function pasteSlide(editor: SlidesEditor): Promise<void> {
  await editor.button("粘贴选项").click();
  await editor.choose("使用目标主题");
}

test("several slides are cut and pasted together, in one step", async () => {
  const editor = await openNextDeck(letteredDeck("ABCD"));
  await thumbnail(editor, 1).click();
  await thumbnail(editor, 3).click({ modifiers: ["ControlOrMeta"] });
  await editor.press(CUT);
  await thumbnail(editor, 3).waitFor({ state: "detached" });
  await editor.press("End");
  await pasteSlide(editor);
  expect((await savedDeck(editor)).letters).toBe("BDAC");
  await editor.press("ControlOrMeta+z");
  expect((await savedDeck(editor)).letters).toBe("BD");
});

test("the clipboard keys take slides in the strip and elements on the stage", async () => {
  const editor = await openNextDeck(letteredDeck("ABCD"));
  await thumbnail(editor, 4).click();
  await editor.press(COPY, "Home", PASTE);
  await thumbnail(editor, 5).waitFor();
  expect((await savedDeck(editor)).letters).toBe("ADBCD");
  // Two more pastes are requested at once, before the first one can be finished.
  await Promise.all([PASTE, PASTE].map((key) => editor.window.keyboard.press(key)));
  await thumbnail(editor, 7).waitFor();
  expect((await savedDeck(editor)).letters).toBe("ADDDBCD");

  await thumbnail(editor, 1).click();
  await editor.click([900, 500]);
  // If nothing is selected on the stage, a cut must not remove the slide.
  await editor.press(CUT, "ControlOrMeta+a");
  await expect.poll(() => editor.page.getByTestId("selection").textContent()).not.toBe("");
  // The next slide is selected before the cut has begun.
  await editor.button("剪切").evaluate(
    (button: HTMLElement, next) => {
      button.click();
      next?.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
    },
    await thumbnail(editor, 2).elementHandle(),
  );
  await thumbnail(editor, 2).click();
  await editor.press(PASTE);
  await expect.poll(async () => (await savedDeck(editor)).slides[1]?.xml).toMatch(/>D<.*>A</s);
  expect((await savedDeck(editor)).letters).toBe("_DDDBCD");

  // The pasted elements are selected, so the next key moves them and doesn't lead to another slide, although the strip
  // had the focus.
  await editor.press(PASTE);
  await expect.poll(() => editor.page.getByTestId("selection").textContent()).not.toBe("");
  // The main process still has the slide that was copied earlier, but nobody expects to paste that now.
  await pasteSlide(editor);
  await editor.page.getByText("剪贴板中没有幻灯片").first().waitFor();
  const left = async () => Number((await savedDeck(editor)).slides[1]?.xml.match(/.*<a:off x="(\d+)"/s)?.[1]);
  const pastedAt = await left();
  await editor.press("ArrowRight");
  await expect.poll(left).toBeGreaterThan(pastedAt);
});

test("a slide pastes into another window in all three modes", async () => {
  const home = testHome();
  const [from, to] = [home.write("from.pptx", letteredDeck("X")), home.write("to.pptx", letteredDeck("AB"))];
  const program = await startSlides(home, { args: [from] });
  const source = await nextEditor(program, from);
  await source.tab("设计");
  await source.page.getByRole("option", { name: "亚麻" }).click();
  await source.page.getByText("已应用主题").waitFor();
  await thumbnail(source, 1).click();
  await source.press(COPY);
  await source.page.getByText("已复制 1 张幻灯片").waitFor();

  program.launchAgain([to]);
  const target = await nextEditor(program, to);
  const repaste = async (mode: string) => {
    await target.page.getByRole("tree").getByLabel("粘贴选项").click();
    await target.choose(mode);
  };
  const masters = (xml: string) => xml.match(/<p:sldMasterId /g)?.length;
  await thumbnail(target, 1).click();
  await pasteSlide(target);
  await repaste("保留源格式");
  const kept = await savedDeck(target);
  expect([kept.letters, masters(kept.part("ppt/presentation.xml"))]).toEqual(["AXB", 2]);

  await target.press("ControlOrMeta+z");
  await thumbnail(target, 3).waitFor({ state: "detached" });
  await thumbnail(target, 2).click();
  await pasteSlide(target);
  await thumbnail(target, 3).waitFor();
  await pasteSlide(target);
  await thumbnail(target, 4).waitFor();
  await repaste("粘贴为图片");
  const { letters, slides, part } = await savedDeck(target);
  expect([letters, masters(part("ppt/presentation.xml"))]).toEqual(["ABX", 1]);
  expect(slides[2]?.xml).toContain("<p:pic>");
});

test("text and a picture from another program become a text box and a picture", async () => {
  const editor = await openNextDeck(letteredDeck("A"));
  const copyOutside = (item: string) =>
    editor.window.evaluate(`navigator.clipboard.write([new ClipboardItem(${item})])`);
  const slideXml = async () => (await savedDeck(editor)).slides[0]?.xml;
  await editor.click([900, 500]);
  await copyOutside(`{ "text/plain": "甲\\n乙" }`);
  await editor.press(PASTE);
  await expect.poll(slideXml).toMatch(/甲<\/a:t>.*<a:p>.*乙/s);
  await copyOutside(`{ "image/png": new OffscreenCanvas(80, 40).getContext("2d").canvas.convertToBlob() }`);
  await editor.press(PASTE);
  await expect.poll(slideXml).toContain("<p:pic>");

  // A click places the caret in the text, but a picture is still pasted onto the slide.
  await editor.click([200, 150]);
  await editor.page.getByRole("textbox", { name: "幻灯片文字" }).waitFor();
  await editor.press(PASTE);
  await expect.poll(async () => (await slideXml())?.match(/<p:pic>/g)?.length).toBe(2);
});

test("cells from a workbook are pasted as a table, or into the table that is being edited, which gets more rows", async () => {
  const editor = await openNextDeck(letteredDeck("A"));
  const paste = async (text: string) => {
    const formats = { "text/plain": text, "text/html": "<table><tr><td></table>" };
    const picture = `"image/png": new OffscreenCanvas(80, 40).getContext("2d").canvas.convertToBlob()`;
    const item = JSON.stringify(formats).replace(/}$/, `, ${picture}}`);
    await editor.window.evaluate(`navigator.clipboard.write([new ClipboardItem(${item})])`);
    await editor.press(PASTE);
  };
  const rows = async () => {
    const { slides } = await savedDeck(editor);
    const found = slides[0]?.xml.match(/<a:tr .*?<\/a:tr>/gs) ?? [];
    return found.map((row) => Array.from(row.matchAll(/<a:t>([^<]*)/g), ([, text]) => text).join("|"));
  };
  await editor.click([900, 500]);
  await paste("地区\t营收\r\n华东\t1,200\r\n");
  await editor.page.getByText("已插入 2 行 2 列的表格").waitFor();
  expect(await rows()).toEqual(["地区|营收", "华东|1,200"]);
  await editor.press("ControlOrMeta+z");
  expect(await rows()).toEqual([]);
  await editor.press("ControlOrMeta+y");
  await expect.poll(rows).toHaveLength(2);

  await editor.click([300, 290]);
  await editor.page.getByRole("textbox", { name: "幻灯片文字" }).waitFor();
  await paste("x\t1\ny\t2\n");
  await expect.poll(rows).toContain("y|2");
});

test("chosen cells are cut, copied and pasted by themselves, and reach other programs as text", async () => {
  const table = tableXml(
    ["ab", "cd", "ef"].map((row) => [...row]),
    { box: at(100, 100, 400, 180) },
  );
  const editor = await openNextDeck(buildDeck({ slides: [table] }));
  const cell = (row: number, col: number) => [200 + 200 * col, 130 + 60 * row] as const;
  const choose = async (from: readonly [number, number], to: readonly [number, number]) => {
    await editor.press("Escape");
    await editor.drag(cell(...from), cell(...to));
  };
  const saved = async () => {
    const { slides } = await savedDeck(editor);
    const rows = slides[0]?.xml.match(/<a:tr .*?<\/a:tr>/gs) ?? [];
    const texts = (row: string) => row.split("</a:tc>").map((one) => one.match(/<a:t>([^<]*)/)?.[1] ?? "");
    return rows.map((row) => texts(row).slice(0, -1).join("|")).join(" ");
  };
  await editor.click(cell(0, 0));
  await choose([0, 0], [1, 1]);
  await editor.press(CUT);
  await expect.poll(saved).toBe("| | e|f");
  const notes = editor.page.getByLabel("演讲者备注");
  await notes.click();
  await editor.press(PASTE);
  await expect.poll(() => notes.inputValue()).toBe("a\tb\nc\td");
  // The cells are first pasted into the text of a cell, and then over selected cells.
  await editor.click(cell(1, 0));
  await editor.page.getByRole("textbox", { name: "幻灯片文字" }).waitFor();
  await editor.press(PASTE);
  await expect.poll(saved).toBe("| a|b c|d");
  await choose([1, 0], [2, 0]);
  await editor.press(COPY);
  await editor.page.getByText("已复制 2 个单元格").waitFor();
  await choose([0, 1], [1, 1]);
  await editor.press(PASTE);
  await expect.poll(saved).toBe("|a a|c c|d");
  // If all cells are selected, the table itself is copied, and keeps its style on another slide.
  await choose([0, 0], [2, 1]);
  await editor.press(COPY);
  await editor.page.getByText("已复制 1 个对象").waitFor();
});

test("copied paragraphs keep their formats when they are pasted into an empty text, also in another presentation", async () => {
  const list = ["one", "two"].map(
    (text) =>
      `<a:p><a:pPr algn="ctr"><a:buChar char="•"/></a:pPr><a:r><a:rPr sz="3200" baseline="30000"/><a:t>${text}</a:t></a:r></a:p>`,
  );
  const boxes = [at(100, 100, 400, 120), at(100, 300, 400, 120)];
  const deck = (...texts: string[]) =>
    buildDeck({
      slides: [boxes.map((box, i) => shapeXml({ id: i + 2, box, paragraphs: texts[i] ?? "<a:p/>" })).join("")],
    });
  const home = testHome();
  const [from, to] = [home.write("from.pptx", deck(list.join(""))), home.write("to.pptx", deck())];
  const program = await startSlides(home, { args: [from] });
  const source = await nextEditor(program, from);
  const open = async (editor: SlidesEditor, y: number) => {
    await editor.click([300, y], { clickCount: 2 });
    await editor.page.getByRole("textbox", { name: "幻灯片文字" }).waitFor();
  };
  const pastedInto = async (editor: SlidesEditor) => {
    await open(editor, 360);
    await editor.press(PASTE);
    const paragraphs = (await editor.save())("ppt/slides/slide1.xml").match(/<a:p>.*?<\/a:p>/gs) ?? [];
    return paragraphs.slice(-2);
  };
  const asCopied = ["one", "two"].map((text) =>
    expect.stringMatching(new RegExp(`algn="ctr".*<a:buChar char="•".*(?=.*sz="3200").*baseline="30000".*>${text}<`)),
  );
  await open(source, 150);
  await source.press("ControlOrMeta+a", COPY);
  expect(await pastedInto(source)).toEqual(asCopied);
  program.launchAgain([to]);
  expect(await pastedInto(await nextEditor(program, to))).toEqual(asCopied);
});
