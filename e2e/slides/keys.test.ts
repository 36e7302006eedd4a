/**
 * The keyboard shortcuts that people know from other presentation programs, in all places where they can be pressed.
 */
import type { Locator } from "playwright-core";
import { afterAll, expect, test } from "vitest";
import { type Box, buildDeck, shapeXml, tableXml } from "../../pptx-runtime/testing/index.ts";
import { EMU_PER_PT } from "../../shared/index.ts";
import type { SlidePoint, SlidesEditor } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";

afterAll(endSlides);

const SLIDE = "ppt/slides/slide1.xml";
const box = (...[x, y, w, h]: Box): Box => [x * EMU_PER_PT, y * EMU_PER_PT, w * EMU_PER_PT, h * EMU_PER_PT];
const RED =
  '<a:p><a:r><a:rPr lang="en-US" sz="3000"><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></a:rPr><a:t>Red</a:t></a:r></a:p>';

const field = ({ page }: SlidesEditor) => page.getByRole("textbox", { name: "幻灯片文字" });
/** Letters, Tab and input methods only work if a field or the stage has the focus. */
const keysHaveAPlace = ({ page }: SlidesEditor) =>
  expect.poll(() => page.evaluate("document.hasFocus() && document.activeElement !== document.body")).toBe(true);

/** The position of each text on the slide, and the XML that follows it in the file. */
const PLACES: Readonly<Record<string, { at: SlidePoint; end: string }>> = {
  "a text": { at: [90, 215], end: "</p:sp>" },
  "a cell": { at: [540, 220], end: "</a:tc>" },
  "a shape": { at: [90, 215], end: "</p:sp>" },
};

/** The keys are pressed in this order, and each changes the text further. */
const FORMATS: readonly (readonly [key: string, written: RegExp])[] = [
  ["ControlOrMeta+b", /b="1"/],
  ["ControlOrMeta+i", /i="1"/],
  ["ControlOrMeta+u", /u="sng"/],
  ["ControlOrMeta+Shift+=", /baseline="30000"/],
  ["ControlOrMeta+=", /baseline="-25000"/],
  ["ControlOrMeta+Shift+.", /sz="2000"/],
  ["ControlOrMeta+]", /sz="2400"/],
  ["ControlOrMeta+Shift+,", /sz="2000"/],
  ["ControlOrMeta+[", /sz="1800"/],
  ["ControlOrMeta+e", /algn="ctr"/],
  ["ControlOrMeta+r", /algn="r"/],
  ["ControlOrMeta+j", /algn="just"/],
  ["ControlOrMeta+l", /algn="l"/],
  ["Alt+Shift+ArrowRight", /lvl="1"/],
  ["Alt+Shift+ArrowLeft", /^(?!.*lvl="1")/s],
  ["ControlOrMeta+Shift+v", /sz="3000".*FF0000/s],
  ["ControlOrMeta+Space", /^(?!.*(b="1"|i="1"|FF0000|sz=))/s],
];

/** The element that each of these keys opens. Escape closes it again. */
const OPENING: readonly (readonly [key: string, opened: (page: SlidesEditor["page"]) => Locator])[] = [
  ["ControlOrMeta+k", (page) => page.getByRole("dialog", { name: "插入链接" })],
  ["ControlOrMeta+f", (page) => page.getByLabel("查找内容")],
  ["ControlOrMeta+h", (page) => page.getByLabel("替换为")],
  ["Shift+F5", (page) => page.getByTestId("projection")],
];

test.each(Object.entries(PLACES))("the usual keys of presentation programs work in %s", async (place, { at, end }) => {
  const shapes = [
    shapeXml({ id: 2, box: box(60, 40, 400, 100), paragraphs: RED }),
    shapeXml({ id: 3, box: box(60, 200, 400, 100), text: "Plain words" }),
    tableXml([["Plain words", "b"]], { id: 4, box: box(520, 200, 300, 40) }),
  ];
  const editor = await openNextDeck(buildDeck({ slides: [{ shapes }] }));
  await editor.click([90, 55]);
  await editor.press("ControlOrMeta+Shift+c");
  await editor.click(at, { clickCount: 2 });
  await field(editor).waitFor();
  await editor.press(place === "a shape" ? "Escape" : "ControlOrMeta+a");
  if (place === "a shape") await field(editor).waitFor({ state: "detached" });
  for (const [key, written] of FORMATS) {
    await editor.press(key);
    const held = (await editor.save())(SLIDE)
      .split(end)
      .find((part) => part.includes("Plain words"));
    expect(held?.slice(held.lastIndexOf(end === "</a:tc>" ? "<a:tc>" : "<p:sp>")), `${key} in ${place}`).toMatch(
      written,
    );
  }
  for (const [key, opened] of OPENING) {
    await editor.press(key);
    await opened(editor.page).waitFor();
    await editor.press("Escape");
    await opened(editor.page).waitFor({ state: "detached" });
    await keysHaveAPlace(editor);
  }
  await editor.press("F2");
  await field(editor).waitFor({ state: place === "a shape" ? "visible" : "detached" });
  await editor.press("ControlOrMeta+m");
  await editor.page.getByText("第 2 张，共 2 张").waitFor();
});

test("arrow keys move between the cells of a table, and other keys between slides when nothing is selected", async () => {
  const shapes = [
    tableXml(
      [
        ["a", "b"],
        ["c", "d"],
      ],
      { id: 4, box: box(520, 200, 300, 80) },
    ),
  ];
  const editor = await openNextDeck(buildDeck({ slides: [{ shapes }, {}] }));
  await editor.click([540, 220]);
  await field(editor).waitFor();
  for (const [key, cell] of [
    ["ArrowDown", "c"],
    ["ArrowDown", "c"],
    ["ArrowUp", "a"],
    ["ArrowRight", "b"],
    ["ArrowLeft", "a"],
    ["ArrowRight", "b"],
    ["ArrowRight", "b"],
    ["ArrowRight", "c"],
    ["ArrowLeft", "b"],
    ["ArrowLeft", "b"],
    ["ArrowLeft", "a"],
    ["ArrowLeft", "a"],
    ["ArrowLeft", "a"],
  ] as const) {
    await editor.press(key);
    await expect.poll(() => field(editor).textContent(), { message: key }).toBe(cell);
  }
  // The show ends on another slide than the one whose text was being edited at its beginning.
  await editor.press("F5");
  await editor.page.getByTestId("projection").waitFor();
  await editor.press("ArrowRight", "Escape");
  await editor.page.getByText("第 2 张，共 2 张").waitFor();
  await keysHaveAPlace(editor);
  for (const [key, position] of [
    ["Home", "第 1 张，共 2 张"],
    ["End", "第 2 张，共 2 张"],
    ["Home", "第 1 张，共 2 张"],
    ["ControlOrMeta+d", "第 2 张，共 3 张"],
  ] as const) {
    await editor.press(key);
    await editor.page.getByText(position).waitFor();
  }
});
