import { expect, test } from "vitest";
import { designedPage } from "./designed-page.ts";
import type { PageSlot } from "./slots.ts";

test("on a closing page, only the list is numbered, and not the other texts", () => {
  const slot = (id: string, type: PageSlot["type"], y: number): PageSlot => {
    return { id, type, frame: { x: 100, y, w: 1080, h: 200 }, size: 30 };
  };
  const { ops } = designedPage(
    {
      slideIndex: 0,
      page: {
        role: "closing",
        blocks: [
          { kind: "text", text: "Please decide", role: "title" },
          { kind: "text", text: "Today", role: "subtitle" },
          { kind: "bullets", items: ["Widen the dam", "Grant the money"], numbered: true },
        ],
      },
      cell: undefined,
      slots: [slot("e_1", "title", 100), slot("e_2", "text", 400)],
      region: { x: 0, y: 0, w: 1280, h: 720 },
      look: {
        ground: "#FFFFFF",
        text: "#222222",
        strong: "#111111",
        soft: "#EEEEEE",
        marks: ["#2563EB"],
        ...({ cards: "filled", steps: "line", callout: "band", corners: "square" } as const),
      },
      deckTitle: "",
    },
    { cx: 12192000, cy: 6858000 },
  );
  const bullets = ops.flatMap(({ paragraphs }) => (Array.isArray(paragraphs) ? paragraphs : []));
  expect(bullets.map(({ bullet }) => bullet)).toEqual([undefined, undefined, "number", "number"]);
});
