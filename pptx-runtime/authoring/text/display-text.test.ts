import { expect, test } from "vitest";
import { collectNodeInfos } from "../../analysis/index.ts";
import { deckOf, group, text } from "../../analysis/testing/pages.ts";
import { buildDeck, tableXml } from "../../testing/index.ts";
import { editing } from "../../workspace/testing/test-workspace.ts";
import { buildDisplayTextReplaceOps, buildStripMarkerOps, type SkippedTable } from "../index.ts";

const BOX = [40, 60, 400, 100] as const;

async function opened(...pages: string[][]) {
  const { workspace, token, edit, snapshot } = await editing({ deck: buildDeck(deckOf(pages)) });
  const states = pages.map((_, index) => workspace.querySlideState(token, index));
  const texts = () => snapshot().slides.map((slide) => collectNodeInfos(slide).flatMap((info) => info.text || []));
  return { states, edit, texts, slides: snapshot().slides };
}

test("a text is replaced in boxes, cells and groups, and a grouped table is reported", async () => {
  const { states, slides, edit, texts } = await opened(
    [text(2, BOX, "Acme and Acme Ltd"), tableXml([["x", "Acme"]], { id: 3 })],
    [group(2, BOX, text(3, BOX, "Acme"), tableXml([["Acme"]], { id: 4 }), group(5, BOX, text(6, BOX, "Acme")))],
  );
  const skipped: SkippedTable[] = [];
  await edit(...buildDisplayTextReplaceOps(states, "Acme", "Acme Ltd", true, slides, skipped));
  expect(texts()).toEqual([
    ["Acme Ltd and Acme Ltd", "x\tAcme Ltd"],
    ["Acme Ltd", "Acme", "Acme"],
  ]);
  expect(skipped).toEqual([{ slideIndex: 1, elementId: states[1]!.elements[2]!.id }]);
});

test("of repeated AI markers, only the one on the first page is kept", async () => {
  const { states, edit, texts } = await opened(
    [],
    [text(2, BOX, "AI生成"), text(3, BOX, "AI生成的图")],
    [text(2, BOX, "AI生成")],
  );
  await edit(...buildStripMarkerOps(states, "AI生成"));
  expect(texts()).toEqual([["AI生成"], ["AI生成的图"], []]);
});
