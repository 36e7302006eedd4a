import { expect, test } from "vitest";
import type { JsonObject } from "../../ai-core/index.ts";
import { definitionOf } from "./tool-definitions.ts";

test("a model gets a schema that every provider takes, and the tool its own names", () => {
  const inputSchema: JsonObject = {
    type: "object",
    properties: {
      商品: { type: "string", description: "全称" },
      count: { type: "integer" },
      size: { type: "string", anyOf: [{ enum: ["S"] }, { type: "null" }] },
      place: { type: "array", items: [{ type: "number" }, { type: "number" }] },
      unit: { $ref: "#/$defs/unit", description: "Of the count" },
    },
    required: ["商品"],
    anyOf: [{ required: ["count"] }, { properties: { weight: { type: "number" } } }],
  };
  const tool = { name: "order", description: "Orders", inputSchema, readOnly: false };
  const { definition, restored } = definitionOf("shop__order", tool);
  expect(definition.inputSchema).toEqual({
    type: "object",
    properties: {
      weight: { type: "number" },
      argument_2: { type: "string", description: "全称" },
      count: { type: "integer" },
      size: { anyOf: [{ type: "string", enum: ["S"] }, { type: "null" }] },
      place: { type: "array", prefixItems: [{ type: "number" }, { type: "number" }] },
      unit: { $ref: "#/$defs/unit" },
    },
    required: ["argument_2"],
  });
  expect(definition.description).toBe("Orders\nargument_2 is 商品.");
  expect(restored({ argument_2: "纸", count: 2 })).toEqual({ 商品: "纸", count: 2 });
});
