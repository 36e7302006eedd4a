import { expect, test } from "vitest";
import { briefly } from "./deck-tools.ts";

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

test("a model is told everything once, and nothing of what the session says itself", () => {
  const revision = { type: "integer", description: "From session-meta." };
  const [first, second] = briefly([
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
