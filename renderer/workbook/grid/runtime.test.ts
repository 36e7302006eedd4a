import { UniverDocsPlugin as one } from "@univerjs/docs";
import { UniverFormulaEnginePlugin as three } from "@univerjs/engine-formula";
import { DEFAULT_FONTFACE_PLANE } from "@univerjs/engine-render";
import { UniverSheetsPlugin as two } from "@univerjs/sheets";
import { expect, test, vi } from "vitest";
import { loadDrawnFonts, rewriteFontFamilyList } from "../fonts/register-fonts.ts";
import { withCellFace } from "../window/grid/cell-faces.ts";
import { createClipboardAdapter } from "./bridge-clipboard.ts";
import { collectPlugins } from "./runtime.ts";

test("a later preset's plugin takes over, and a plugin named twice is refused", () => {
  const presets = [
    { plugins: [[one, { from: "first" }] as const, two] },
    { plugins: [[one, { from: "second" }] as const] },
  ];
  expect(collectPlugins(presets, [three])).toEqual([
    [two, undefined],
    [one, { from: "second" }],
    [three, undefined],
  ]);
  expect(() => collectPlugins(presets, [two])).toThrow(`Plugin ${two.pluginName} already registered by presets`);
});

test("an empty clipboard is read as an empty list, and a failure is reported once", async () => {
  const told: unknown[] = [];
  const empty = createClipboardAdapter({ read: async () => ({ png: new Uint8Array() }), write: async () => {} });
  expect(await empty.read()).toEqual([]);
  const denied = new Error("denied");
  const broken = createClipboardAdapter({ read: () => Promise.reject(denied), write: async () => {} }, (error) =>
    told.push(error),
  );
  await expect(broken.readText()).rejects.toBe(denied);
  expect(told).toEqual([denied]);
});

test("a paste is complete before the next key is handled", async () => {
  const content = { text: "1", html: "<b>1</b>", cells: Uint8Array.of(7, 8) };
  const clipboard = createClipboardAdapter({ read: async () => content, write: async () => {} });
  const [item] = await clipboard.read();
  let isNextTurn = false;
  setImmediate(() => {
    isNextTurn = true;
  });
  const [text, html, cells] = await Promise.all((item?.types ?? []).map((type) => item?.getType(type)));
  expect([await text?.text(), await html?.text()]).toEqual([content.text, content.html]);
  expect(new Uint8Array((await cells?.arrayBuffer()) ?? [])).toEqual(content.cells);
  expect(isNextTurn).toBe(false);
});

test("a copy that isn't in the clipboard yet can be pasted, and then the clipboard's content", async () => {
  let arrive = () => {};
  const arrived = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  const clipboard = createClipboardAdapter({ read: async () => ({ text: "other" }), write: () => arrived });
  const writing = clipboard.writeText("1");
  expect(await clipboard.readText()).toBe("1");
  arrive();
  await writing;
  expect(await clipboard.readText()).toBe("other");
});

test.each([
  ["微软雅黑, sans-serif", '"__cell-scope 微软雅黑", sans-serif'],
  ["'Microsoft YaHei' , serif", '"__cell-scope Microsoft YaHei" , serif'],
  ["Microsoft YaHei, Arial", "Microsoft YaHei, Arial"],
  ["Arial, sans-serif", "Arial, sans-serif"],
])("the list %s", (list, expected) => {
  const scope = new Map([
    ["微软雅黑", "__cell-scope 微软雅黑"],
    ["microsoft yahei", "__cell-scope Microsoft YaHei"],
  ]);
  expect(rewriteFontFamilyList(list, scope)).toBe(expected);
  const drawn = (families: string) => `normal bold 11pt ${families}, ${DEFAULT_FONTFACE_PLANE} `;
  const alone = (families: string) => `italic normal 10.5pt ${families}`;
  for (const font of [drawn, alone])
    expect(withCellFace(font(list), (own) => rewriteFontFamilyList(own, scope))).toBe(font(expected));
});

test("a missing font is loaded once when it is first used, and its arrival is reported", async () => {
  const faces = new Set<{ readonly family: string }>();
  class Face {
    constructor(readonly family: string) {}
    load = () => (this.family === "__probe" ? Promise.reject(new Error("not installed")) : Promise.resolve(this));
  }
  vi.stubGlobal("document", { fonts: faces });
  vi.stubGlobal("FontFace", Face);
  const onCome = vi.fn();
  for (const list of ["楷体", '"楷体", Calibri', "楷体", "Unknown"]) loadDrawnFonts(list, onCome);
  await expect.poll(() => onCome.mock.calls.length).toBe(2);
  expect([...faces].map(({ family }) => family)).toEqual(["楷体", "楷体", "Calibri", "Calibri"]);
  vi.unstubAllGlobals();
});
