import { expect, test } from "vitest";
import type { JsonObject } from "../../ai-core/index.ts";
import { definitionOf } from "./tool-definitions.ts";

test("a model gets a schema that every provider accepts, and the tool gets its arguments under their own names", () => {
  const inputSchema: JsonObject = {
    type: "object",
    properties: {
      商品: { type: "string", description: "全称" },
      count: { type: ["integer", "null"], minimum: 1 },
      size: { type: "string", anyOf: [{ enum: ["S"] }, { type: "null" }] },
      view: { enum: ["text", 2], default: "text" },
      place: { type: "array", items: [{ type: "number" }, { type: "string" }] },
      folder: { $ref: "#/$defs/folder", description: "Of the order" },
      note: {},
    },
    required: ["商品", "colour"],
    anyOf: [{ required: ["count"] }, { properties: { weight: { type: "number" } } }],
    $defs: {
      folder: { allOf: [{ $ref: "#/$defs/named" }, { properties: { inside: { $ref: "#/$defs/folder" } } }] },
      named: { type: "object", properties: { name: { const: "orders" } }, required: ["name"] },
    },
  };
  const tool = { name: "order", description: "Orders", inputSchema, readOnly: false };
  const { definition, restored } = definitionOf("shop__order", tool);
  const simple = [{ type: "string" }, { type: "number" }, { type: "boolean" }, { type: "object" }];
  expect(definition.inputSchema).toEqual({
    type: "object",
    properties: {
      weight: { type: "number" },
      argument_2: { type: "string", description: "全称" },
      count: { anyOf: [{ type: "integer", minimum: 1 }, { type: "null" }] },
      size: { anyOf: [{ type: "string", enum: ["S"] }, { type: "null" }] },
      view: {
        anyOf: [
          { type: "string", enum: ["text"] },
          { type: "number", enum: [2] },
        ],
        default: "text",
      },
      place: { type: "array", items: { anyOf: [{ type: "number" }, { type: "string" }] } },
      folder: {
        type: "object",
        description: "Of the order",
        properties: { name: { type: "string", enum: ["orders"] }, inside: { type: "object" } },
        required: ["name"],
      },
      note: { anyOf: [...simple, { type: "array", items: { anyOf: simple } }] },
    },
    required: ["argument_2"],
  });
  expect(definition.description).toBe("Orders\nargument_2 is 商品.");
  expect(restored({ argument_2: "纸", count: 2 })).toEqual({ 商品: "纸", count: 2 });
});
