import { expect, test } from "vitest";
import type { JsonObject } from "../../../../../ai-core/index.ts";
import { buildDebugField, buildDebugForm, collectDebugArguments, parseDebugFieldValue } from "./debug-form.ts";

test("required fields come first, in their order", () => {
  const property = { type: "string" };
  const form = buildDebugForm({
    properties: { a: property, b: property, c: property, d: property },
    required: ["d", "b"],
  });
  expect(form.fields.map(({ name }) => name)).toEqual(["b", "d", "a", "c"]);
});

test.each<[JsonObject, string]>([
  [{ type: ["null", "string"] }, "string"],
  [{ type: ["string", "integer"], default: 3 }, "integer"],
  [{ type: ["integer", "string"], default: "3a" }, "string"],
  [{ type: ["integer", "string"], default: 1.5 }, "integer"],
  [{ anyOf: [{ type: "array" }, { type: "boolean" }], default: true }, "boolean"],
  // Both types have the same name, so the person has to write JSON.
  [{ anyOf: [{ type: "array", items: {} }, { type: "array" }], default: [1] }, "json"],
  [{ type: ["integer", "string"], enum: [1, "a"] }, "enum"],
])("%j is first shown as %s", (schema, kind) => {
  expect(buildDebugField("a", schema, false).kind).toBe(kind);
});

test.each([
  [{ type: "string", minLength: 2 }, "😀", { error: "至少输入 2 个字符" }],
  [{ type: "string", minLength: 2 }, " 😀", { value: " 😀" }],
  [{ type: "string" }, "", { error: "请输入 a" }],
  [{ type: "boolean" }, "True", { value: false }],
  [{ type: "integer" }, "1.5", { error: "请输入整数" }],
  [{ type: "integer" }, "2.0", { value: 2 }],
  [{ type: "number" }, "1e999", { error: "请输入有效数字" }],
  [{ enum: [1, 2] }, "1", { value: 1 }],
  [{ enum: [1, 2] }, '"1"', { error: "请选择有效选项" }],
  [{ type: "object" }, "[]", { error: "参数必须是 JSON 对象" }],
  [{ properties: {} }, "null", { error: "参数必须是 JSON 对象" }],
  [{ type: "array" }, "{}", { error: "参数必须是 JSON 数组" }],
  [{ type: "null" }, "0", { error: "参数必须是 null" }],
  [{}, "{", { error: "请输入有效的 JSON" }],
])("%j takes %j as %j", (schema, text, result) => {
  expect(parseDebugFieldValue(buildDebugField("a", schema, true), text)).toEqual(result);
});

test("empty fields are left out, and errors prevent the call", () => {
  const form = buildDebugForm({ properties: { a: { type: "number" }, b: { type: "string" } }, required: ["b"] });
  expect(collectDebugArguments(form, { b: "x", a: "" })).toEqual({ arguments: { b: "x" }, errors: {} });
  expect(collectDebugArguments(form, { a: "x" })).toEqual({ errors: { a: "请输入有效数字", b: "请输入 b" } });
  expect(collectDebugArguments(buildDebugForm({ additionalProperties: false }), {})).toEqual({
    arguments: {},
    errors: {},
  });
});

test("arguments that depend on each other are edited as JSON", () => {
  const form = buildDebugForm({ properties: { a: { default: 1 }, b: {} }, anyOf: [{ required: ["a"] }] });
  expect([form.mode, JSON.parse(form.initialJson)]).toEqual(["json", { a: 1 }]);
  expect(collectDebugArguments(form, {})).toMatchObject({ arguments: { a: 1 } });
  for (const [json, error] of [
    ["[]", "参数必须是 JSON 对象"],
    ["{", "请输入有效的 JSON"],
  ])
    expect(collectDebugArguments(form, {}, json)).toEqual({ errors: { $root: error } });
});
