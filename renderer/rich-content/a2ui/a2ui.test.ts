import { expect, test } from "vitest";
import { setDataByPath, toJson } from "./data-model.ts";
import { readTypedMoment, writeMoment } from "./moments.ts";
import { buildTree, readText } from "./nodes.ts";
import { A2UIProcessor } from "./processor.ts";
import { buildUserAction, findInvalidFields } from "./user-action.ts";

function surfaceOf(components: Record<string, object>, ...updates: object[]) {
  const processor = new A2UIProcessor();
  processor.processMessages([
    { beginRendering: { surfaceId: "s", root: "root" } },
    {
      surfaceUpdate: {
        surfaceId: "s",
        components: Object.entries(components).map(([id, component]) => ({ id, component })),
      },
    },
    ...updates.map((update) => ({ dataModelUpdate: { surfaceId: "s", ...update } })),
  ]);
  return processor.surfaces.get("s")!;
}
const json = (key: string, value: unknown) => ({ contents: [{ key, valueString: JSON.stringify(value) }] });
const column = (...explicitList: string[]) => ({ Column: { children: { explicitList } } });

test("data updates nest, replace, and skip what they cannot use", () => {
  const { dataModel } = surfaceOf(
    {},
    {
      contents: [
        { key: "a/2/b", valueNumber: 0 },
        { key: "bare" },
        { valueString: "x" },
        { key: "list", valueString: '[1,{"n":2}]' },
      ],
    },
    { path: "/form", contents: [{ key: ".", valueMap: [{ key: "on", valueBoolean: false }] }] },
    { path: "list/1/n", contents: [{ key: ".", valueString: "{oops" }] },
    { path: "list/x", contents: [{ key: ".", valueNumber: 9 }] },
  );
  expect(toJson(dataModel)).toEqual({ a: { 2: { b: 0 } }, list: [1, { n: "{oops" }], form: { on: false } });
});

test("a template repeats for each element, and its paths start there", () => {
  const paths = ["/item/name", "./name", "/textColor", "/label"];
  const surface = surfaceOf(
    {
      root: { List: { children: { template: { componentId: "row", dataBinding: "/rows" } } } },
      row: column(...paths),
      ...Object.fromEntries(paths.map((path) => [path, { Text: { text: { path } } }])),
    },
    json("rows", [{ name: "甲", textColor: "红", label: "标" }, "乙"]),
  );
  const texts = buildTree(surface).nodes.filter(({ type }) => type === "Text");
  expect(texts.map(({ properties }) => readText(surface, properties.text))).toEqual([
    "甲",
    "甲",
    "红",
    "标",
    "",
    "",
    "",
    "乙",
  ]);
  expect(texts.at(-1)?.id).toBe("/label:1");
});

test("components that contain themselves or each other lead to a limited tree", () => {
  const doubling = Array.from({ length: 40 }, (_, level) => [
    `n${level}`,
    column(`n${level + 1}`, `n${level + 1}`, "root"),
  ]);
  expect(
    buildTree(surfaceOf({ root: column("root", "n0"), ...Object.fromEntries(doubling) })).nodes.length,
  ).toBeLessThanOrEqual(5000);
});

test("a button sends the shown values: the defaults until they are changed or cleared", () => {
  const context = [
    { key: "name", value: { path: "form/name" } },
    { key: "form", value: { path: "/form" } },
    { key: "fixed", value: { literalString: "name" } },
  ];
  const surface = surfaceOf({
    root: column("name", "size", "tags", "pin", "go"),
    pin: { TextField: { text: { path: "/form/pin", literalString: "4471" }, textFieldType: "obscured" } },
    name: { TextField: { text: { path: "/form/name", literalString: "张三" } } },
    size: { Slider: { value: { path: "/form/size" }, minValue: 5 } },
    tags: { MultipleChoice: { selections: { path: "/form/tags", literalArray: ["a"] } } },
    go: { Button: { action: { name: "submit", context } } },
  });
  const press = () => {
    const tree = buildTree(surface);
    return buildUserAction(
      surface,
      tree,
      tree.nodes.find(({ id }) => id === "go")!,
      (secret) => `hidden ${secret.length}`,
    );
  };
  expect(press()).toEqual({
    name: "submit",
    sourceComponentId: "go",
    surfaceId: "s",
    context: { name: "张三", form: { name: "张三", size: 5, tags: ["a"], pin: "hidden 4" }, fixed: "name" },
  });
  setDataByPath(surface.dataModel, "/form/name", "");
  setDataByPath(surface.dataModel, "/form/tags", []);
  expect(press()?.context).toMatchObject({ name: "", form: { name: "", tags: [] } });
});

test("a button is disabled until the fields that it sends are valid, but not because of others", () => {
  const press = (path: string) => ({ action: { name: "a", context: [{ key: "k", value: { path } }] } });
  const field = (path: string, text: string) => ({ text: { path, literalString: text }, validationRegexp: "^\\d+$" });
  const surface = surfaceOf({
    root: column("phone", "code", "when", "send", "skip"),
    phone: { TextField: { label: "电话", ...field("/form/phone", "12a") } },
    code: { TextField: { label: "编号", ...field("/form/code", "") } },
    when: { DateTimeInput: { label: "日期", value: { path: "/form/when", literalString: "2026-02-30" } } },
    send: { Button: press("/form") },
    skip: { Button: press("/reason") },
  });
  const tree = buildTree(surface);
  const invalidFor = (id: string) => findInvalidFields(surface, tree, tree.nodes.find((node) => node.id === id)!);
  expect([invalidFor("send"), invalidFor("skip")]).toEqual([["电话", "日期"], []]);
});

test.each([
  ["1986年3月9日", { date: true, time: false }, "1986-03-09"],
  ["2026/3/9 9：05", { date: true, time: true }, "2026-03-09T09:05"],
  ["2026-3-9", { date: true, time: true }, "2026-03-09T00:00"],
  ["9:30", { date: false, time: true }, "09:30"],
  ["2026-02-30", { date: true, time: false }, undefined],
  ["2026-3", { date: true, time: false }, undefined],
  ["", { date: false, time: true }, undefined],
])("the typed moment %j", (text, parts, written) => {
  const moment = readTypedMoment(text, parts);
  expect(moment && writeMoment(moment, parts)).toBe(written);
});
