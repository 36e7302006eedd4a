import { decode } from "fast-png";
import { afterAll, expect, test } from "vitest";
import { openPptx } from "../../pptx-runtime/file/index.ts";
import { buildDeck, buildFont, corpusDecks, shapeXml, solidFillXml } from "../../pptx-runtime/testing/index.ts";
import { EMU_PER_PT } from "../../shared/index.ts";
import { pickPath } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";
import { testHome } from "../driver/test-home.ts";
import { letteredDeck } from "./slide-list.ts";

afterAll(endSlides);

test("text is drawn in the font that its deck embeds", async () => {
  const run = `<a:r><a:rPr sz="20000">${solidFillXml("FF0000")}<a:latin typeface="Boxes"/></a:rPr><a:t>V</a:t></a:r>`;
  const listed = '<p:embeddedFont><p:font typeface="Boxes"/><p:regular r:id="f1"/></p:embeddedFont>';
  const deck = buildDeck({
    slides: [shapeXml({ id: 2, box: [0, 0, 600 * EMU_PER_PT, 400 * EMU_PER_PT], paragraphs: `<a:p>${run}</a:p>` })],
    presentation: {
      after: `<p:embeddedFontLst>${listed}</p:embeddedFontLst>`,
      rels: [{ id: "f1", type: "font", target: "fonts/1.fntdata" }],
    },
    parts: { "ppt/fonts/1.fntdata": buildFont({ family: "Boxes", advance: 1000 }) },
  });
  const editor = await openNextDeck(deck);
  // In this font, the letter V is a filled rectangle of 180 by 140 points, which is much larger than the area of any
  // real letter.
  const inkInPoints = async () => {
    const { width, data, channels } = decode(await editor.stage.screenshot());
    const red = data.filter((value, at) => at % channels === 0 && value > 200 && (data[at + 1] ?? 255) < 128).length;
    return red * (960 / width) ** 2;
  };
  await expect.poll(inkInPoints).toBeGreaterThan(0.95 * 180 * 140);
});

test("notes are saved by key without leaving the field, and the clipboard keys act on them", async () => {
  const editor = await openNextDeck(letteredDeck("A"));
  const notes = editor.page.getByLabel("演讲者备注");
  await notes.click();
  await editor.type("先讲结论");
  expect((await editor.save())("ppt/notesSlides/notesSlide1.xml")).toContain("先讲结论");
  await editor.press("ControlOrMeta+a", "ControlOrMeta+x");
  await expect.poll(() => notes.inputValue()).toBe("");
  await editor.type("记得");
  await editor.press("ControlOrMeta+v");
  await expect.poll(() => notes.inputValue()).toBe("记得先讲结论");
  expect((await editor.save())("ppt/notesSlides/notesSlide1.xml")).toContain("记得先讲结论");
});

const corpus = corpusDecks();

// An error while a slide is drawn isn't caught, so the test fails.
test.skipIf(corpus.length === 0)("every slide of the real presentations is drawn", async () => {
  const home = testHome();
  const editor = await openNextDeck(letteredDeck("A"));
  for (const { name, bytes } of corpus) {
    const count = await slideCountOf(bytes);
    if (count === 0) continue;
    const opened = await editor.page.evaluateHandle<{ done: Promise<void> }>(
      "({ done: new Promise((done) => slidesApi.onOpened(() => done())) })",
    );
    await editor.press("ControlOrMeta+o");
    await pickPath(editor.window, home.write(name, bytes));
    await opened.evaluate(({ done }) => done);
    await editor.page
      .getByRole("treeitem", { name: /^幻灯片 1\b/ })
      .first()
      .click();
    for (let number = 1; number <= count; number++) {
      await editor.page.getByText(`第 ${number} 张，共 ${count} 张`).first().waitFor();
      await editor.page.evaluate("new Promise((drawn) => requestAnimationFrame(drawn))");
      await editor.press("ArrowDown");
    }
    expect(editor.program.problems, name).toEqual([]);
  }
});

/** The number of slides in a deck. It is 0 for a deck that was damaged on purpose. */
async function slideCountOf(bytes: Uint8Array): Promise<number> {
  try {
    return (await openPptx(bytes)).deck.slides.length;
  } catch {
    return 0;
  }
}
