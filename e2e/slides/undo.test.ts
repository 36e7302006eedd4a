import { afterAll, expect, test } from "vitest";
import { type Box, buildDeck, shapeXml, tableXml } from "../../pptx-runtime/testing/index.ts";
import { EMU_PER_PT } from "../../shared/index.ts";
import type { SlidePoint } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";
import { shown } from "../slides-host/behind-the-page.ts";

afterAll(endSlides);

const box = (...[x, y, w, h]: Box): Box => [x * EMU_PER_PT, y * EMU_PER_PT, w * EMU_PER_PT, h * EMU_PER_PT];
/** The positions of the texts in a title, a shape and a cell. */
const PLACES: readonly SlidePoint[] = [
  [300, 50],
  [200, 160],
  [560, 145],
];
/** A pause after which typed text has usually been sent to the document. */
const PAUSE_MS = 1700;
const ROUNDS = 8;

function numbersFrom(seed: number): (below: number) => number {
  let last = seed;
  return (below) => {
    last = (last * 48_271) % 2_147_483_647;
    return last % below;
  };
}

test("after random typing, formats and undos, redoing everything restores all the text", async () => {
  const shapes = [
    shapeXml({ id: 2, placeholder: 'type="title"', box: box(60, 20, 800, 60), paragraphs: "<a:p/>" }),
    shapeXml({ id: 3, box: box(60, 120, 400, 80), paragraphs: "<a:p/>" }),
    tableXml([["", "b"]], { id: 4, box: box(520, 120, 300, 40) }),
  ];
  const editor = await openNextDeck(buildDeck({ slides: [{ shapes }] }));
  const field = editor.page.getByRole("textbox", { name: "幻灯片文字" });
  let typed = 0;
  for (let round = 1; round <= ROUNDS; round++) {
    const below = numbersFrom(round);
    const walk: string[] = [];
    const press = async (key: string) => {
      walk.push(key);
      await editor.press(key);
    };
    const acts: readonly (() => Promise<unknown>)[] = [
      async () => {
        const word = ["alpha", "你好", "增长x"][below(3)] ?? "";
        typed += word.length;
        walk.push(word);
        await editor.window.keyboard.insertText(word);
      },
      () => press("ControlOrMeta+b"),
      async () => {
        walk.push("pause");
        await editor.page.waitForTimeout(PAUSE_MS);
      },
    ];
    for (let text = 0; text < 2; text++) {
      const at = PLACES[below(PLACES.length)] ?? [0, 0];
      walk.push(`at ${at}`);
      await editor.click(at, { clickCount: 2 });
      await field.waitFor();
      await editor.press("End");
      for (const act of [0, below(3), below(2), below(3)]) await acts[act]?.();
    }
    const steps = 1 + below(8);
    for (let step = 0; step < steps; step++) await press(below(5) === 0 ? "Escape" : "ControlOrMeta+z");
    for (let step = 0; step < steps + 8; step++) await editor.press("ControlOrMeta+y");
    await editor.press("Escape", "Escape");
    const texts = (await editor.save())("ppt/slides/slide1.xml").matchAll(/<a:t>(.*?)</g);
    const letters = Array.from(texts, ([, text]) => text).join("");
    expect(letters, `round ${round}: ${walk.join(", ")}`).toHaveLength(typed + "b".length);
  }
});

test("text is undone and redone line by line, also after editing has ended", async () => {
  const shapes = [shapeXml({ id: 3, box: box(60, 120, 400, 200), paragraphs: "<a:p/>" })];
  const editor = await openNextDeck(buildDeck({ slides: [{ shapes }] }));
  const lines = async () =>
    (await editor.save())("ppt/slides/slide1.xml")
      .match(/(?<=<a:t>).+?(?=<)/g)
      ?.join("/") ?? "";
  const { keyboard } = editor.window;
  // In a pause, the text is sent to the document, which makes it a step of its own.
  const pause = async (word: string) => {
    await expect.poll(() => shown(editor)).toContain(word);
    await editor.answered();
  };
  // A pause after the key would make two steps of a line. A busy machine may make one, so the page's clock stands still.
  const typeLine = async (word: string) => {
    await editor.page.evaluate("{ const now = Date.now(); globalThis.clock = Date.now; Date.now = () => now; }");
    await Promise.all([keyboard.press("Enter"), keyboard.insertText(word)]);
    await editor.page.evaluate("Date.now = clock");
  };
  await editor.click([200, 200], { clickCount: 2 });
  await keyboard.insertText("一");
  await pause("一");
  await typeLine("二");
  await pause("二");
  await typeLine("三");
  // A line is undone while its text is being edited. It must still be possible to redo this after the text was closed.
  await editor.press("ControlOrMeta+z", "Escape", "ControlOrMeta+z");
  expect(await lines()).toBe("一");
  await editor.press("ControlOrMeta+y", "ControlOrMeta+y");
  expect(await lines()).toBe("一/二/三");
  for (const left of ["一/二", "一", ""]) {
    await editor.press("ControlOrMeta+z");
    expect(await lines()).toBe(left);
  }
});
