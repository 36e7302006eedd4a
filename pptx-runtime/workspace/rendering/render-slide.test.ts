/** Compares renders from the cache with new ones after all kinds of changes. */
import { expect, test } from "vitest";
import { savePptx } from "../../file/index.ts";
import { OP_NAMES } from "../../ops/index.ts";
import { exampleOp } from "../../ops/testing/op-examples.ts";
import { openSampleDeck } from "../../ops/testing/sample-deck.ts";
import { buildDeck, shapeXml } from "../../testing/index.ts";
import { move } from "../testing/edits.ts";
import { editing } from "../testing/test-workspace.ts";

test("after each kind of edit, undo and redo, the cached slides equal newly rendered ones", async () => {
  const sample = await openSampleDeck();
  const deck = await savePptx(sample);
  const { workspace, token, viewToken, edit, undo, redo, snapshot } = await editing({ deck });
  // Closing the masters clears the cache, so all slides are rendered again.
  const renderedAnew = () => workspace.closeMaster(token, viewToken);
  await renderedAnew();
  for (const name of OP_NAMES) {
    const op = await exampleOp(name, sample);
    for (const step of [() => edit(op), undo, redo, undo]) {
      expect(await step(), name).toMatchObject({ kind: "committed" });
      expect(snapshot().slides, name).toEqual(await renderedAnew());
    }
  }
});

test("slide numbers follow the order of the deck, and an edit renders only its own slide again", async () => {
  const paragraphs = '<a:p><a:fld id="{0}" type="slidenum"><a:t>9</a:t></a:fld></a:p>';
  const page = shapeXml({ id: 2, paragraphs });
  const { edit, snapshot } = await editing({ deck: buildDeck({ slides: [page, page, page] }) });
  const numbers = () =>
    snapshot().slides.map(({ slideId, nodes }) => {
      const node = nodes.at(-1);
      return `${slideId}:${node && "text" in node && node.text?.lines[0]?.runs[0]?.text}`;
    });
  expect(numbers()).toEqual(["s_1:1", "s_2:2", "s_3:3"]);
  await edit({ op: "moveSlide", target: { slide: 0 }, to: 2 });
  expect(numbers()).toEqual(["s_2:1", "s_3:2", "s_1:3"]);
  await edit({ op: "deleteSlide", target: { slide: 0 } });
  expect(numbers()).toEqual(["s_3:1", "s_1:2"]);

  const before = snapshot().slides;
  await edit(move(1, 11));
  expect(snapshot().slides.map((slide, index) => slide === before[index])).toEqual([true, false]);
});

test("adding or removing a slide doesn't render the others again", async () => {
  const page = shapeXml({ id: 2, text: "A" });
  const { edit, undo, snapshot } = await editing({ deck: buildDeck({ slides: [page, page] }) });
  const before = snapshot().slides;
  await edit({ op: "addBlankSlide", target: { slide: 0 } });
  expect([0, 2].map((index) => before.indexOf(snapshot().slides[index]!))).toEqual([0, 1]);
  await undo();
  expect(snapshot().slides.map((slide) => before.indexOf(slide))).toEqual([0, 1]);
});
