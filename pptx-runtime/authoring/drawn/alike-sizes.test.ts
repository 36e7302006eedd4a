import { expect, test } from "vitest";
import { collectNodeInfos } from "../../analysis/index.ts";
import { deckOf, text } from "../../analysis/testing/pages.ts";
import { agentOn } from "../../mcp/testing/test-server.ts";
import { buildDeck } from "../../testing/index.ts";

test("cards that are drawn one by one have texts of the same size, also if only the second one needs smaller ones", async () => {
  const card = (id: number, x: number) =>
    text(
      id,
      [x, 200, 400, 85],
      [
        ["Teachers", { px: 32, color: "1D4ED8" }],
        ["They lead the class out", { px: 24 }],
      ],
      { fill: "DBEAFE" },
    );
  const title = text(2, [80, 40, 1120, 80], "Title", { px: 40 });
  const { agent, snapshot } = await agentOn(buildDeck(deckOf([[title, card(3, 80), card(4, 500)], [title]])));
  const sizes = [];
  for (const [at, lines] of [
    ["Office", "Calls"],
    ["Office", "Calls the fire brigade, opens all gates and leads the visitors out"],
  ].entries()) {
    const offset = { x: 80 + 420 * at, y: 200, cx: 400, cy: 85 };
    const paragraphs = lines.map((line) => ({ runs: [{ text: line }] }));
    await agent.call("apply_ops", {
      ops: [{ op: "addElement", target: { slide: "s_2" }, kind: "rect", offset, paragraphs }],
    });
    const cards = collectNodeInfos(snapshot().slides[1]!).filter((info) => info.text.startsWith("Office"));
    sizes.push(cards.map(({ fontSizePx }) => Math.round(fontSizePx ?? 0)));
  }
  const [[before], [first, second]] = sizes as [number[], number[]];
  expect(first).toBeLessThan(before!);
  expect(first).toBe(second);
});
