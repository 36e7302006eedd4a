import { afterAll, expect, test } from "vitest";
import { type Box, buildDeck, groupXml, shapeXml, solidFillXml, tableXml } from "../../pptx-runtime/testing/index.ts";
import { EMU_PER_PT } from "../../shared/index.ts";
import type { SlidePoint, SlidesEditor } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";

afterAll(endSlides);

const box = (x: number, y: number, w: number, h: number): Box => [
  x * EMU_PER_PT,
  y * EMU_PER_PT,
  w * EMU_PER_PT,
  h * EMU_PER_PT,
];
const shape = (id: number, name: string, at: Box, preset = "rect") =>
  shapeXml({ id, name, box: at, preset, properties: solidFillXml("1F6FEB") });
const [A, B, C] = [
  shape(2, "A", box(100, 100, 120, 70), "roundRect"),
  shape(3, "B", box(600, 330, 150, 110)),
  shape(4, "C", box(330, 400, 50, 30)),
];

function open(...shapes: string[]): Promise<SlidesEditor> {
  return openNextDeck(
    buildDeck({ size: { cx: 960 * EMU_PER_PT, cy: 540 * EMU_PER_PT }, slides: [{ shapes }, { shapes: [] }] }),
  );
}

const saved = async (editor: SlidesEditor) => (await editor.save())("ppt/slides/slide1.xml");

/** The position and size after this text in the XML, in whole pixels. */
function frameAfter(xml: string, text: string): number[] {
  const numbers = /<a:off x="(.+?)" y="(.+?)"\/><a:ext cx="(.+?)" cy="(.+?)"/.exec(xml.slice(xml.indexOf(text)));
  return (numbers ?? []).slice(1).map((emu) => Math.round(Number(emu) / EMU_PER_PT));
}

const near = (...values: number[]) =>
  values.map((value) => expect.toSatisfy((at: number) => Math.abs(at - value) <= 1));

async function dragHandle(editor: SlidesEditor, name: string, to: SlidePoint): Promise<void> {
  const { mouse } = editor.window;
  await editor.answered();
  await editor.page.locator(`[data-handle="${name}"]`).hover();
  await mouse.down();
  await mouse.move(...(await editor.onScreen(to)), { steps: 6 });
  await mouse.up();
}

async function undo(editor: SlidesEditor): Promise<string> {
  await editor.ask(({ slidesApi }) => slidesApi.undo());
  return saved(editor);
}

test("each move, resize, adjustment and rotation is one step of the history", async () => {
  const editor = await open(A, B);
  const steps = [editor.partsOnDisk()("ppt/slides/slide1.xml")];
  const step = async () => steps[steps.push(await saved(editor)) - 1] ?? "";

  await editor.drag([160, 135], [260, 362]);
  expect(frameAfter(await step(), 'name="A"')).toEqual([...near(200), 330, 120, 70]);
  await dragHandle(editor, "-1,-1", [173, 200]);
  expect(frameAfter(await step(), 'name="A"')).toEqual([...near(170, 200), 150, ...near(200)]);
  await dragHandle(editor, "adjust-0", [400, 200]);
  expect(await step()).toContain('<a:gd name="adj" fmla="val 50000"/>');
  await dragHandle(editor, "rotate", [500, 304]);
  expect(await step()).toContain('rot="5400000"');

  steps.pop();
  while (steps.length > 0) expect(await undo(editor)).toBe(steps.pop());
});

test("several elements and a group's member are moved, a shape is copied, and a table resized", async () => {
  const group = groupXml([shape(6, "M", box(400, 60, 80, 40)), shape(7, "N", box(520, 120, 90, 60))], {
    id: 5,
    name: "G",
    box: box(400, 60, 210, 120),
  });
  const editor = await open(A, B, C, group, tableXml([["a", "b"]], { id: 8, name: "T", box: box(700, 40, 200, 50) }));
  const selection = editor.page.getByTestId("selection");

  await editor.drag([80, 80], [390, 450]);
  await selection.getByText("已选择 2 个对象").waitFor();
  await editor.press("Shift+ArrowDown", "ArrowRight");
  let xml = await saved(editor);
  expect([frameAfter(xml, 'name="A"'), frameAfter(xml, 'name="C"')]).toEqual([
    [106, 104, 120, 63],
    [336, 402, 50, 27],
  ]);
  await editor.press("Delete");
  expect(await saved(editor)).not.toMatch(/name="[AC]"/);
  expect(await undo(editor)).toBe(xml);

  await editor.click([440, 80]);
  await selection.getByText("已选择组合").waitFor();
  await editor.click([550, 150]);
  await editor.drag([550, 150], [520, 140]);
  xml = await saved(editor);
  expect([frameAfter(xml, 'name="M"'), frameAfter(xml, 'name="N"')]).toEqual([
    [400, 60, 80, 40],
    near(490, 110, 90, 60),
  ]);
  await editor.press("Escape");
  await selection.getByText("已选择组合").waitFor();

  await editor.window.keyboard.down("Alt");
  await editor.drag([650, 380], [820, 380]);
  await editor.window.keyboard.up("Alt");
  await editor.click([750, 60]);
  await dragHandle(editor, "-1,0", [640, 65]);
  xml = await saved(editor);
  expect(xml.match(/name="B"/g)).toHaveLength(2);
  expect(frameAfter(xml, 'name="B"')).toEqual([600, 330, 150, 110]);
  expect([Number(/gridCol w="(\d+)"/.exec(xml)?.[1]) / EMU_PER_PT]).toEqual(near(130));
});

test("Tab goes round the slide, and leaves it after Escape", async () => {
  const editor = await open(A, B);
  const stage = editor.page.getByRole("application");
  const isOnStage = () => stage.evaluate((element) => element === document.activeElement);
  await editor.click([650, 380]);
  await editor.press("Tab", "Delete");
  expect(await saved(editor)).toMatch(/^(?!.*name="A").*name="B"/s);
  await editor.press("Tab", "Tab");
  expect(await isOnStage()).toBe(true);
  await editor.press("Escape", "Tab");
  await expect.poll(isOnStage).toBe(false);
});

test("each arranging command changes the file as it says", async () => {
  const editor = await open(A, B, C);
  const original = editor.partsOnDisk()("ppt/slides/slide1.xml");
  const order = (xml: string) => Array.from(xml.matchAll(/name="([ABC])"/g), ([, name]) => name).join("");
  const [ofA, ofC] = [(xml: string) => frameAfter(xml, 'name="A"'), (xml: string) => frameAfter(xml, 'name="C"')];
  const commands: [all: boolean, path: string[], read: (xml: string) => unknown, outcome: unknown][] = [
    [false, ["叠放次序", "置于顶层"], order, "BCA"],
    [false, ["叠放次序", "上移一层"], order, "BAC"],
    [false, ["对齐", "水平居中"], ofA, [420, 100, 120, 70]],
    [false, ["旋转", "向左旋转 90°"], (xml) => xml.includes('rot="16200000"'), true],
    [false, ["旋转", "垂直翻转"], (xml) => xml.includes('flipV="1"'), true],
    [false, ["创建副本"], order, "ABCA"],
    [true, ["对齐", "底端对齐"], ofA, [100, 370, 120, 70]],
    [true, ["对齐", "横向分布"], ofC, [385, 400, 50, 30]],
    [true, ["组合", "组合"], (xml) => xml.includes("<p:grpSp>"), true],
  ];
  for (const [all, [first = "", last], read, outcome] of commands) {
    await editor.click([20, 20]);
    if (all) await editor.press("ControlOrMeta+a");
    await editor.click([160, 135], { button: "right" });
    await editor.choose(first);
    if (last) await editor.page.getByRole("menu").nth(1).getByText(last, { exact: true }).click();
    expect(read(await saved(editor)), last ?? first).toEqual(outcome);
    expect(await undo(editor)).toBe(original);
  }
});

test("ink is drawn and erased, and the wheel turns the page", async () => {
  const editor = await open(A);
  await editor.tab("绘图");
  await editor.button("笔").click();
  await editor.drag([300, 300], [500, 400]);
  await editor.button("荧光笔").click();
  await editor.drag([300, 100], [600, 100]);
  expect((await saved(editor)).match(/vontra-ink/g)).toHaveLength(2);
  await editor.button("橡皮擦").click();
  await editor.drag([480, 310], [490, 320]);
  await editor.drag([400, 60], [400, 140]);
  const xml = await saved(editor);
  expect(xml.match(/vontra-ink/g)).toHaveLength(1);
  expect(xml).not.toContain("highlighter");

  await editor.window.mouse.wheel(0, 120);
  await editor.page.getByText("第 2 张，共 2 张").waitFor();
});

test("a connector's end is glued, follows its shape, and comes loose", async () => {
  const editor = await open(A, B);
  await editor.ask(({ slidesApi }) =>
    slidesApi.addElement({ slideIndex: 0, kind: "lineArrow", xPx: 300, yPx: 200, wPx: 100, hPx: 60, fitWidthPx: 960 }),
  );
  await saved(editor);
  await editor.click([350, 230]);
  await dragHandle(editor, "end", [597, 388]);
  await editor.drag([680, 400], [780, 400]);
  const xml = await saved(editor);
  expect(xml).toContain('<a:endCxn id="3" idx="1"/>');
  expect(frameAfter(xml, "<p:cxnSp>")).toEqual(near(300, 200, 400, 185));
  await editor.click([500, 292]);
  await dragHandle(editor, "end", [250, 300]);
  expect(await saved(editor)).not.toContain("endCxn");
});
