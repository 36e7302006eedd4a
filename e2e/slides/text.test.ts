import { afterAll, expect, test } from "vitest";
import { type Box, buildDeck, groupXml, shapeXml, tableXml } from "../../pptx-runtime/testing/index.ts";
import { EMU_PER_PT } from "../../shared/index.ts";
import { compose, dialogClosed, type SlidePoint, type SlidesEditor } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";

afterAll(endSlides);

const SLIDE = "ppt/slides/slide1.xml";
const box = (...[x, y, w, h]: Box): Box => [x * EMU_PER_PT, y * EMU_PER_PT, w * EMU_PER_PT, h * EMU_PER_PT];
const THEMED =
  '<a:r><a:rPr lang="en-US" b="1" dirty="0"><a:solidFill><a:schemeClr val="accent2"/></a:solidFill></a:rPr><a:t>Sales </a:t></a:r>';
const FIELD = '<a:fld id="{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}" type="slidenum"><a:rPr i="1"/><a:t>1</a:t></a:fld>';
const MIXED = `<a:p>${THEMED}<a:r><a:rPr lang="zh-CN"/><a:t>增长</a:t></a:r></a:p><a:p>${FIELD}</a:p>`;

function open(): Promise<SlidesEditor> {
  const shapes = [
    shapeXml({ id: 2, box: box(60, 40, 400, 100), paragraphs: MIXED }),
    shapeXml({ id: 3, box: box(60, 200, 400, 100), text: "Plain words" }),
    tableXml([["a", "b"]], { id: 4, box: box(520, 200, 300, 40) }),
    groupXml([shapeXml({ id: 7, box: box(520, 40, 300, 100), text: "Member" })], {
      id: 6,
      box: box(520, 40, 300, 100),
    }),
    shapeXml({ id: 5, placeholder: 'type="title"', box: box(60, 380, 800, 100), paragraphs: "<a:p/>" }),
  ];
  return openNextDeck(buildDeck({ slides: [{ shapes }] }));
}

const field = ({ page }: SlidesEditor) => page.getByRole("textbox", { name: "幻灯片文字" });

async function typeAt(editor: SlidesEditor, at: SlidePoint): Promise<void> {
  await editor.click(at, { clickCount: 2 });
  await field(editor).waitFor();
}

test("typing keeps the formats and fields of the other text, across saves, undo and joined paragraphs", async () => {
  const editor = await open();
  await typeAt(editor, [90, 55]);
  await editor.press("Escape");
  await field(editor).waitFor({ state: "detached" });
  expect(await editor.ask(({ slidesApi }) => slidesApi.isDirty())).toBe(false);

  await typeAt(editor, [90, 55]);
  await editor.press("End");
  await compose(editor.window, ["x", "xun", "xunsu"], "迅速");
  expect((await editor.save())(SLIDE)).toMatch(new RegExp(`${THEMED}<a:r><a:rPr [^>]*lang="zh-CN"/><a:t>增长迅速<`));

  await editor.type("?");
  await editor.press("ControlOrMeta+z");
  await expect.poll(() => field(editor).textContent()).toBe("Sales 增长迅速1");
  await editor.press("Delete");
  const joined = (await editor.save())(SLIDE);
  expect(joined).toContain(THEMED);
  expect(joined).toContain(`迅速</a:t></a:r>${FIELD}</a:p>`);

  await typeAt(editor, [100, 405]);
  await editor.type("Title");
  await editor.press("Enter", "Tab");
  await editor.type("Sub");
  await editor.press("Shift+Enter");
  await editor.type("line");
  await editor.press("ArrowUp", "ArrowUp");
  await expect.poll(() => editor.page.getByRole("combobox", { name: "字号" }).inputValue()).toBe("44");

  await typeAt(editor, [700, 220]);
  await editor.press("End");
  await editor.type("!");
  await editor.press("Tab");
  await expect.poll(() => field(editor).textContent()).toBe("");
  await editor.type("c");
  await editor.press("Tab");
  await editor.type("d");
  await expect.poll(() => field(editor).textContent()).toBe("d");
  const texts = [...(await editor.save())(SLIDE).matchAll(/<a:t>(.*?)</g)].map(([, text]) => text);
  expect(texts.slice(-8)).toEqual(["a", "b!", "c", "d", "Member", "Title", "Sub", "line"]);
});

test("the text field lies where the slide shows the text, also if that is rotated in its shape or centred as a block", async () => {
  const shapes = [
    shapeXml({ id: 2, box: box(60, 40, 400, 100), text: "Turned", bodyPr: '<a:bodyPr rot="10800000"/>' }),
    shapeXml({ id: 3, box: box(60, 200, 400, 100), text: "Whole", bodyPr: '<a:bodyPr anchorCtr="1"/>' }),
  ];
  const editor = await openNextDeck(buildDeck({ slides: [{ shapes }] }));
  const middleAfter = async (press: SlidePoint) => {
    await typeAt(editor, press);
    const { x, y, width, height } = (await field(editor).locator("p").boundingBox())!;
    return { x: x + width / 2, y: y + height / 2 };
  };
  const [middleX, middleY] = await editor.onScreen([260, 90]);
  expect((await middleAfter([430, 125])).y).toBeGreaterThan(middleY + 10);
  expect(Math.abs((await middleAfter([260, 215])).x - middleX)).toBeLessThan(2);
});

test("text with tabs, outlines, vertical lines or mixed sizes looks the same while it is edited", async () => {
  const run = (look: string, text: string) => `<a:r><a:rPr lang="zh-CN" ${look}</a:rPr><a:t>${text}</a:t></a:r>`;
  const tabs = '<a:tab pos="1800000" algn="l"/><a:tab pos="3200000" algn="ctr"/><a:tab pos="4800000" algn="r"/>';
  const row = (text: string) => `<a:p><a:pPr><a:tabLst>${tabs}</a:tabLst></a:pPr>${run('sz="1800">', text)}</a:p>`;
  const white = '<a:solidFill><a:srgbClr val="FFFFFF"/></a:solidFill>';
  const orange = '<a:ln w="25400"><a:solidFill><a:srgbClr val="C05000"/></a:solidFill></a:ln>';
  const shapes = [
    shapeXml({
      id: 2,
      box: box(40, 30, 420, 70),
      paragraphs: row("姓名\t部门\t职务\t12.5") + row("李四\t市场\t经理\t7"),
    }),
    shapeXml({
      id: 3,
      box: box(40, 130, 420, 90),
      paragraphs: `<a:p>${run(`sz="5400" b="1">${orange}${white}`, "空心字")}</a:p>`,
    }),
    shapeXml({
      id: 4,
      box: box(520, 30, 120, 300),
      bodyPr: '<a:bodyPr vert="eaVert"/>',
      paragraphs: `<a:p>${run('sz="2000">', "落霞与孤鹜齐飞秋水共长天一色渔舟唱晚响穷彭蠡")}</a:p>`,
    }),
    shapeXml({
      id: 5,
      box: box(40, 250, 420, 120),
      paragraphs: `<a:p>${run('sz="2000">', "完成率")}${run('sz="4000"><a:latin typeface="Courier New"/>', "98%")}${run(
        'sz="2000">',
        "超出年初预算约一千二百万元，其中华东区贡献最大",
      )}</a:p><a:p>${run('sz="2000">', "下一段")}</a:p>`,
    }),
  ];
  const editor = await openNextDeck(buildDeck({ slides: [{ shapes }] }));
  /** The darkness of each small part of the area, in which a difference of a few pixels doesn't matter. */
  const look = async ([left, top, right, bottom]: readonly [number, number, number, number]) => {
    const [[x, y], [endX, endY]] = [await editor.onScreen([left, top]), await editor.onScreen([right, bottom])];
    const picture = await editor.window.screenshot({ clip: { x, y, width: endX - x, height: endY - y } });
    return editor.window.evaluate(async (png) => {
      const bytes = Uint8Array.from(atob(png), (character) => character.charCodeAt(0));
      const bitmap = await createImageBitmap(new Blob([bytes]));
      const [w, h] = [Math.ceil(bitmap.width / 10), Math.ceil(bitmap.height / 10)];
      const context = new OffscreenCanvas(w, h).getContext("2d")!;
      context.imageSmoothingQuality = "high";
      context.drawImage(bitmap, 0, 0, w, h);
      const { data } = context.getImageData(0, 0, w, h);
      return Array.from({ length: w * h }, (_, at) => 255 - (data[4 * at + 2] ?? 0));
    }, picture.toString("base64"));
  };
  const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);
  for (const [area, press] of [
    [
      [46, 36, 454, 94],
      [60, 45],
    ],
    [
      [46, 136, 454, 214],
      [70, 180],
    ],
    [
      [46, 256, 454, 364],
      [60, 275],
    ],
    [
      [526, 36, 634, 324],
      [622, 60],
    ],
  ] as const) {
    const painted = await look(area);
    await typeAt(editor, press);
    await editor.press("ControlOrMeta+End");
    const edited = await look(area);
    const moved = sum(edited.map((value, at) => Math.abs(value - (painted[at] ?? 0)))) / sum(painted);
    expect(moved).toBeLessThan(0.25);
  }
  await compose(editor.window, ["b", "bin"], "滨");
  await expect.poll(() => field(editor).textContent()).toMatch(/彭蠡滨$/);
  expect((await editor.save())(SLIDE)).toContain("彭蠡滨</a:t>");
});

test("text that is edited breaks its lines where the slide does, with hanging punctuation", async () => {
  const paragraphs =
    '<a:p><a:pPr hangingPunct="1"/><a:r><a:rPr lang="zh-CN" sz="2000"/><a:t>一二三四五六，七八九。十</a:t></a:r></a:p>';
  const shape = shapeXml({ id: 2, box: box(60, 40, 6.4 * 20 + 14.4, 100), paragraphs });
  const editor = await openNextDeck(buildDeck({ slides: [{ shapes: [shape] }] }));
  await typeAt(editor, [80, 55]);
  const lines = () =>
    field(editor).evaluate((element) => {
      const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
      const lines = new Map<number, string>();
      while (walker.nextNode()) {
        const range = document.createRange();
        for (const [at, character] of [...(walker.currentNode.nodeValue ?? "")].entries()) {
          range.setStart(walker.currentNode, at);
          range.setEnd(walker.currentNode, at + 1);
          const top = Math.round(range.getBoundingClientRect().top);
          lines.set(top, (lines.get(top) ?? "") + character);
        }
      }
      return [...lines.values()];
    });
  expect(await lines()).toEqual(["一二三四五六，", "七八九。十"]);
  await editor.press("End");
  await editor.type("一；二");
  await expect.poll(lines).toEqual(["一二三四五六，", "一；二七八九。", "十"]);
});

test("a click on a shape's text starts editing it, and Ctrl+D copies the shape with the typed text", async () => {
  const editor = await open();
  await editor.click([90, 215]);
  await field(editor).waitFor();
  await editor.press("End");
  await editor.type("!");
  await editor.press("ControlOrMeta+d");
  await field(editor).waitFor({ state: "detached" });
  await editor.answered();
  const words = (await editor.save())(SLIDE).match(/<a:t>Plain.*?</g);
  expect(words).toEqual(["<a:t>Plain words!<", "<a:t>Plain words!<"]);
});

test("text that was typed between two saves is a separate undo step, also after editing has ended", async () => {
  const editor = await open();
  await typeAt(editor, [90, 215]);
  await editor.press("End");
  for (const typed of [" one", " two"]) {
    // A pause between single keys would make several steps of them.
    await editor.window.keyboard.insertText(typed);
    expect((await editor.save())(SLIDE)).toContain(`${typed}</a:t>`);
  }
  await editor.press("Escape");
  await field(editor).waitFor({ state: "detached" });
  for (const left of ["Plain words one", "Plain words"]) {
    await editor.press("ControlOrMeta+z");
    await editor.answered();
    expect((await editor.save())(SLIDE)).toContain(`<a:t>${left}</a:t>`);
  }
});

test("undone typing in a title, a shape and a cell can be redone, also after editing has ended", async () => {
  const editor = await open();
  const [undo, redo] = ["ControlOrMeta+z", "ControlOrMeta+y"];
  // These are a title, a shape and a cell. In the last two, the second undo changes the document, and closes the text.
  for (const at of [
    [100, 405],
    [90, 215],
    [540, 220],
  ] as const) {
    await typeAt(editor, at);
    await editor.press("End");
    await editor.window.keyboard.insertText("增长 5%");
    await editor.press(undo);
    await expect.poll(() => editor.button("重做").isEnabled()).toBe(true);
    await editor.press(undo, redo, redo);
    await editor.answered();
  }
  await editor.press(undo, "Escape", "Escape");
  await field(editor).waitFor({ state: "detached" });
  await editor.button("重做").click();
  await editor.answered();
  const texts = [...(await editor.save())(SLIDE).matchAll(/<a:t>(.*?)</g)].map(([, text]) => text);
  expect(texts.filter((text) => text?.includes("5%"))).toHaveLength(3);
});

test("text that is pasted from another program keeps bold and coloured words", async () => {
  const editor = await open();
  const html = `<b style="font-weight:normal"><p style="color:#333">Up <span style="color:red"><b>12%</b></span>\n now</p></b>`;
  const item = JSON.stringify({ "text/plain": "Up 12% now", "text/html": html });
  await editor.window.evaluate(`navigator.clipboard.write([new ClipboardItem(${item})])`);
  await typeAt(editor, [90, 215]);
  await editor.press("End", "ControlOrMeta+v");
  await expect.poll(() => field(editor).textContent()).toBe("Plain wordsUp 12% now");
  const runs = (await editor.save())(SLIDE).match(/<a:r>(?:(?!<\/a:r>).)*(Plain|12%|now)(?:(?!<\/a:r>).)*/g) ?? [];
  expect(runs.map((run) => [/ b="1"/.test(run), run.includes("FF0000")])).toEqual([
    [false, false],
    [true, true],
    [false, false],
  ]);
});

test("nothing is lost of what is typed before the text field has opened, by keys or an input method", async () => {
  const editor = await open();
  const { keyboard } = editor.window;
  const select = async (at: SlidePoint) => {
    await typeAt(editor, at);
    await editor.press("Escape");
    await field(editor).waitFor({ state: "detached" });
  };
  await select([90, 215]);
  await keyboard.insertText("开始");
  await keyboard.insertText("步骤");
  await compose(editor.window, ["x", "xun", "xunsu"], "迅速");
  await editor.press("a", "b", "Backspace", "Enter", "c");
  await expect.poll(() => field(editor).locator("p").allTextContents()).toEqual(["开始步骤迅速a", "c"]);

  await select([90, 55]);
  await editor.press("F2", "End");
  await compose(editor.window, ["n", "nian"], "年");
  await expect.poll(() => field(editor).textContent()).toBe("Sales 增长1年");

  // After the last cell, a new row has to be created first. Neither that nor a save may interrupt the word that is
  // being typed.
  const saveNow = () => editor.ask(({ slidesApi }) => slidesApi.save().then(() => {}));
  await typeAt(editor, [540, 220]);
  await editor.press("Tab");
  await keyboard.insertText("第二");
  await editor.press("Tab");
  await compose(editor.window, ["d", "disan"], "第三", saveNow);
  await keyboard.insertText("格");
  await editor.press("Tab", "d");
  await expect.poll(() => field(editor).textContent()).toBe("d");

  // The new text box hasn't received its id yet.
  await editor.press("Escape", "Escape");
  await editor.tab("插入");
  await editor.button("文本框").click();
  const { mouse } = editor.window;
  await mouse.move(...(await editor.onScreen([560, 400])));
  await mouse.down();
  await mouse.move(...(await editor.onScreen([760, 440])), { steps: 3 });
  await mouse.up();
  await editor.type("abc");
  await compose(editor.window, ["z", "zhu"], "注");
  await expect.poll(() => field(editor).textContent()).toBe("abc注");
  const texts = [...(await editor.save())(SLIDE).matchAll(/<a:t>(.*?)</g)].map(([, text]) => text);
  expect(texts.slice(3)).toEqual(["年", "开始步骤迅速a", "c", "a", "第二", "第三格", "d", "Member", "abc注"]);
});

const COMMANDS: readonly (readonly [controls: string[], written: RegExp])[] = [
  [["加粗"], /b="1"/],
  [["倾斜"], /i="1"/],
  [["下划线"], /u="sng"/],
  [["删除线"], /strike="sngStrike"/],
  [["上标"], /baseline="30000"/],
  [["增大字号"], /sz="2000"/],
  [["字体颜色"], /val="C00000"/],
  [["居中"], /algn="ctr"/],
  [["项目符号"], /<a:buChar char="•"/],
  [["编号"], /<a:buAutoNum/],
  [["提高列表级别"], /lvl="1"/],
  [["行距", "1.5"], /<a:spcPct val="150000"/],
  [["对齐文本", "底端对齐"], /anchor="b"/],
  [["文字方向", "竖排"], /vert="eaVert"/],
  [["清除格式"], /^(?!.*(b="1"|C00000|baseline="3))/s],
];

test.each(["selected text", "a selected shape"])("each text format that is set on %s is saved", async (selection) => {
  const editor = await open();
  await typeAt(editor, [90, 215]);
  await editor.press(selection === "selected text" ? "ControlOrMeta+a" : "Escape");
  if (selection !== "selected text") await field(editor).waitFor({ state: "detached" });
  for (const [[button = "", ...choices], written] of COMMANDS) {
    await editor.button(button).click();
    await editor.choose(...choices);
    const shape = (await editor.save())(SLIDE).split("<p:sp>")[2]?.split("</p:sp>")[0];
    expect(shape, button).toMatch(written);
    expect(shape, button).toContain("<a:t>Plain words</a:t>");
  }
});

test("a selected word stays selected after a choice in a menu", async () => {
  const editor = await open();
  await typeAt(editor, [90, 215]);
  await editor.press("End", "ControlOrMeta+Shift+ArrowLeft");
  await editor.button("行距").click();
  await editor.choose("1.5");
  await editor.button("加粗").click();
  expect((await editor.save())(SLIDE)).toMatch(/<a:t>Plain <\/a:t>(?:(?!<a:t>).)*b="1"(?:(?!<a:t>).)*<a:t>words</);
});

test("a link on selected text, the format painter on a shape, and replacing all matches are saved", async () => {
  const editor = await open();
  await typeAt(editor, [90, 215]);
  await editor.press("End", "Shift+ArrowLeft", "ControlOrMeta+k");
  await editor.page.getByLabel("地址", { exact: true }).fill("example.com");
  await editor.press("Enter");
  await dialogClosed(editor.page);
  expect((await editor.save())("ppt/slides/_rels/slide1.xml.rels")).toContain('Target="https://example.com"');

  await typeAt(editor, [90, 55]);
  await editor.press("Escape");
  await field(editor).waitFor({ state: "detached" });
  await editor.button("格式刷").click();
  await editor.click([90, 215]);
  await editor.page.getByRole("status").getByText("已应用格式").waitFor();
  expect((await editor.save())(SLIDE)).toMatch(/b="1"(?:(?!<a:t>).)*<a:hlinkClick(?:(?!<a:t>).)*<a:t>s</);

  await editor.press("ControlOrMeta+h");
  await editor.page.getByLabel("查找内容").fill("WORDS");
  await editor.page.getByLabel("替换为").fill("talk");
  await editor.button("全部替换").click();
  await editor.page.getByRole("status").getByText("已替换 1 处").waitFor();
  expect((await editor.save())(SLIDE)).toContain("<a:t>Plain talk</a:t>");
  await editor.press("Escape");
  await editor.page.getByLabel("查找内容").waitFor({ state: "detached" });
});

test("text in a group takes a paste and a font, and text in a master can be edited", async () => {
  const editor = await open();
  await editor.click([550, 55]);
  await typeAt(editor, [550, 55]);
  await editor.press("ControlOrMeta+a");
  await field(editor).evaluate((text) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", "one\r\ntwo");
    text.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  });
  await editor.press("ControlOrMeta+a");
  await editor.page.getByRole("combobox", { name: "字体" }).fill("Georgia");
  await editor.press("Enter");
  expect((await editor.save())(SLIDE)).toMatch(/<p:grpSp>.*Georgia.*>one<.*<a:p>.*Georgia.*>two<.*<\/p:grpSp>/);

  await editor.tab("视图");
  await editor.button("幻灯片母版").click();
  await editor.page.getByRole("tab", { name: /母版/ }).waitFor();
  await typeAt(editor, [100, 55]);
  await editor.press("End");
  await editor.type("!");
  await editor.press("Escape");
  await field(editor).waitFor({ state: "detached" });
  await editor.button("关闭母版视图").click();
  expect((await editor.save())("ppt/slideMasters/slideMaster1.xml")).toContain("<a:t>Title!</a:t>");
});

test("an equation without a fallback picture can be moved, but not formatted", async () => {
  const formula = "<m:oMath><m:r><m:t>E=mc</m:t></m:r></m:oMath>";
  const equation = shapeXml({
    box: box(60, 200, 400, 100),
    paragraphs: `<a:p><a14:m xmlns:a14="urn:a14" xmlns:m="urn:m">${formula}</a14:m></a:p>`,
  });
  const shapes = `<mc:AlternateContent xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"><mc:Choice Requires="a14" xmlns:a14="urn:a14">${equation}</mc:Choice></mc:AlternateContent>`;
  const editor = await openNextDeck(buildDeck({ slides: [{ shapes }] }));
  await editor.drag([100, 220], [200, 220]);
  await editor.page.getByRole("button", { name: "加粗", exact: true, disabled: true }).waitFor();
  const slide = (await editor.save())(SLIDE);
  expect(slide).toContain(formula);
  expect(slide).not.toContain(`<a:off x="${60 * EMU_PER_PT}"`);
});

test("the format painter formats the words that it is dragged over, and after a double click several texts", async () => {
  const editor = await open();
  const shape = (part: (name: string) => string, text: string) =>
    part(SLIDE)
      .split("<p:sp>")
      .find((xml) => xml.includes(text));
  await editor.click([64, 45]);
  await editor.button("格式刷").click();
  const before = shape(editor.partsOnDisk(), "words");
  await editor.drag([66, 213], [104, 213]);
  await editor.page.getByRole("status").getByText("已应用格式").waitFor();
  const painted = shape(await editor.save(), "words") ?? "";
  expect(painted).toMatch(/ b="1"(?:(?!<a:t>).)*<a:t>Plain?<.*<a:t>n? ?words</);
  expect(painted.match(/<a:off.*?>/)?.[0]).toBe(before?.match(/<a:off.*?>/)?.[0]);

  await editor.press("Escape", "Escape");
  await editor.click([64, 45]);
  await editor.button("格式刷").dblclick();
  await editor.page.getByRole("status").getByText("可连续应用格式").waitFor();
  for (const at of [
    [90, 290],
    [90, 460],
  ] as const)
    await editor.click(at);
  await editor.press("Escape");
  expect(shape(await editor.save(), "words")).toMatch(/ b="1"(?:(?!<a:t>).)*<a:t>(?:\w| )*words</);
});

test("after a new slide was added, typing goes into its title", async () => {
  const editor = await open();
  const { keyboard } = editor.window;
  await typeAt(editor, [100, 405]);
  await editor.type("First");
  await editor.press("ControlOrMeta+Enter");
  await keyboard.insertText("Second");
  await expect.poll(() => field(editor).textContent()).toBe("Second");
  await editor.press("Escape", "Escape", "ControlOrMeta+m");
  await editor.page.getByText("第 3 张，共 3 张").waitFor();
  await editor.type("Third");
  await expect.poll(() => field(editor).textContent()).toBe("Third");
  const part = await editor.save();
  expect([2, 3].map((n) => part(`ppt/slides/slide${n}.xml`).match(/<a:t>.*?</g))).toEqual([
    ["<a:t>Second<"],
    ["<a:t>Third<"],
  ]);
});

test("a drag selects text or cells without a click before, and with Ctrl it copies the selected shapes", async () => {
  const shapes = [
    shapeXml({ id: 2, placeholder: 'type="title"', box: box(60, 40, 400, 60), text: "Plain words" }),
    tableXml([["a", "b", "c"]], { id: 3, box: box(520, 200, 300, 40) }),
    shapeXml({ id: 4, name: "Moved", box: box(60, 300, 100, 60) }),
    shapeXml({ id: 5, name: "Moved", box: box(200, 300, 100, 60) }),
  ];
  const editor = await openNextDeck(buildDeck({ slides: [{ shapes }] }));
  await editor.drag([66, 70], [450, 70]);
  await field(editor).waitFor();
  await editor.press("ControlOrMeta+b", "Escape", "Escape");
  await editor.drag([550, 220], [650, 220]);
  await editor.page.getByTestId("chosen-cells").waitFor();
  await editor.press("ControlOrMeta+i", "Escape", "Escape");
  await editor.drag([40, 280], [320, 380]);
  await editor.window.keyboard.down("Control");
  await editor.drag([110, 330], [110, 430]);
  await editor.window.keyboard.up("Control");
  const slide = (await editor.save())(SLIDE);
  expect(slide).toMatch(/ b="1"(?:(?!<a:t>).)*<a:t>Plain words</);
  expect(slide.match(/ i="1"(?:(?!<a:t>).)*<a:t>\w</g)).toHaveLength(2);
  expect(slide.match(/name="Moved"/g)).toHaveLength(4);
});

test("text that is being typed is kept in a new text box if its shape is deleted by somebody else", async () => {
  const editor = await open();
  await typeAt(editor, [100, 215]);
  await editor.ask(({ slidesApi }) => {
    document.execCommand("insertText", false, "Newest ");
    return slidesApi.applyTxn({ ops: [{ op: "deleteElement", target: { slide: 0, el: "e_3" } }] });
  });
  await editor.page.getByText("文字保留在新的文本框中").first().waitFor();
  expect((await editor.save())(SLIDE)).toMatch(/txBox="1".*Newest /s);
});

test("a triple click selects the paragraph, even before the text field has opened", async () => {
  const paragraphs = ["One two three", "Four five six"].map((text) => `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>`);
  const shapes = shapeXml({ id: 2, box: box(60, 40, 400, 80), paragraphs: paragraphs.join("") });
  const editor = await openNextDeck(buildDeck({ slides: [{ shapes }] }));
  await editor.click([90, 55], { clickCount: 3 });
  await editor.type("New");
  expect((await editor.save())(SLIDE).match(/<a:t>.*?</g)).toEqual(["<a:t>New<", "<a:t>Four five six<"]);
});

test("the format painter copies formats that were set just before, though the edits aren't answered yet", async () => {
  const shapes = [2, 3].map((id) => shapeXml({ id, box: box(60, 160 * id - 280, 400, 60), text: "text" }));
  const editor = await openNextDeck(buildDeck({ slides: [{ shapes }] }));
  await editor.click([400, 70]);
  // Within one task of the page, no edit is answered.
  await editor.page.evaluate(`for (const name of ["加粗", "居中", "格式刷"])
    document.querySelector("[role=toolbar] [aria-label=" + name + "], button[aria-label=" + name + "]").click()`);
  await editor.click([400, 230]);
  await editor.page.getByRole("status").getByText("已应用格式").waitFor();
  expect((await editor.save())(SLIDE).match(/ b="1"| algn="ctr"/g)).toHaveLength(4);
});

test("the format painter sets a Chinese font only on Chinese text, and no size where it is the same already", async () => {
  const run = (properties: string, text: string) =>
    `<a:p><a:r><a:rPr ${properties}</a:rPr><a:t>${text}</a:t></a:r></a:p>`;
  const kaiTi = 'sz="1800" b="1"><a:latin typeface="KaiTi"/><a:ea typeface="KaiTi"/>';
  const shapes = [
    shapeXml({ id: 2, box: box(60, 40, 400, 60), paragraphs: run(kaiTi, "销售增长 2027") }),
    shapeXml({ id: 3, box: box(60, 200, 400, 60), paragraphs: run(">", "Growth") }),
    shapeXml({ id: 4, box: box(60, 360, 400, 60), paragraphs: run(">", "增长") }),
  ];
  const editor = await openNextDeck(buildDeck({ slides: [{ shapes }] }));
  await editor.click([80, 70]);
  await editor.button("格式刷").dblclick();
  await editor.page.getByRole("status").getByText("可连续应用格式").waitFor();
  await editor.click([80, 230]);
  await editor.click([80, 390]);
  await editor.press("Escape");
  const [, , english, chinese] = (await editor.save())(SLIDE).split("<p:sp>");
  expect(english).toMatch(/ b="1"/);
  expect(english).not.toMatch(/KaiTi| sz=/);
  expect(chinese).toMatch(/ b="1".*KaiTi/);
  expect(chinese).not.toContain(" sz=");
});
