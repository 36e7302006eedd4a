import { expect, test } from "vitest";
import { asObject } from "../../../ai-core/index.ts";
import { reportDeck } from "../../../pptx-runtime/mcp/testing/decks.ts";
import { testServer } from "../../../pptx-runtime/mcp/testing/test-server.ts";
import { countsPages, withShortDescriptions } from "./deck-tools.ts";

const place = { type: "object", properties: { x: { type: "number" }, y: { type: "number" } }, required: ["x", "y"] };
const tool = (name: string, description: string, properties: object) => ({
  name,
  description: `${description} Both go where there is room.`,
  inputSchema: JSON.parse(
    JSON.stringify({
      type: "object",
      properties: {
        page: { type: "integer", minimum: 0, description: "Counted from 0, as the outline does." },
        ...properties,
      },
      required: ["page", "expectedRevision"],
    }),
  ),
});

test("what several tools share is described once, without the arguments that the session fills in", () => {
  const revision = { type: "integer", description: "From session-meta." };
  const [first, second] = withShortDescriptions([
    tool("add_star", "Adds a star. Pass expectedRevision.", { place, expectedRevision: revision }),
    tool("add_moon", "Adds a moon.", { place, color: { type: "string", maxLength: 7 } }),
  ]);
  expect(first).toEqual({
    name: "add_star",
    description: "Adds a star. Both go where there is room.",
    inputSchema: {
      type: "object",
      properties: { page: { type: "integer", description: "Counted from 0, as the outline does." }, place },
      required: ["page"],
    },
  });
  expect(second).toEqual({
    name: "add_moon",
    description: "Adds a moon.\nFor the rest, see add_star.",
    inputSchema: {
      type: "object",
      properties: { page: { type: "integer" }, place: { type: "object" }, color: { type: "string", maxLength: 7 } },
      required: ["page"],
    },
  });
});

test("all arguments that contain page numbers are listed, also those of ops", async () => {
  const server = await testServer({ authMode: "none" });
  await server.show(await server.put("deck.pptx", reportDeck()));
  const tools = await (await server.connect()).tools();
  const counting = tools.flatMap(({ inputSchema }) =>
    Object.entries(asObject(JSON.parse(JSON.stringify(inputSchema.properties ?? {}))))
      .filter(([, schema]) =>
        /"integer".*(0-based|page number)|(0-based|page number).*"integer"/i.test(JSON.stringify(schema)),
      )
      .map(([name]) => name)
      .filter((name) => name !== "ops"),
  );
  expect(new Set(counting).size).toBeGreaterThan(4);
  expect(counting.filter((name) => !countsPages({ [name]: 2 }) || !countsPages({ [name]: [2, 3] }))).toEqual([]);

  const op = (fields: object) => countsPages({ ops: [JSON.parse(JSON.stringify({ op: "setText", ...fields }))] });
  const text = { paragraphs: [{ runs: [{ text: "2027", fontSize: 20 }] }] };
  expect([{ target: { slide: 2 } }, { target: { silde: 2 } }, { target: { slide: "s_2" }, to: 0 }].map(op)).toEqual([
    true,
    true,
    true,
  ]);
  expect(op({ target: { slide: "s_2", el: "e_2" }, box: { x: 1 }, ...text })).toBe(false);
});
