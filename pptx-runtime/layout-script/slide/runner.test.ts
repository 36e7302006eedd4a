import { expect, test } from "vitest";
import { collectNodeInfos } from "../../analysis/index.ts";
import { deckOf, group, pageOf, panel, rendered, text } from "../../analysis/testing/pages.ts";
import { openPptx } from "../../file/index.ts";
import { type EditScript, mapScriptOps, runTxn } from "../../ops/index.ts";
import { buildDeck } from "../../testing/index.ts";
import { panelNodeInfos, runLayoutScript, runPanelScript } from "../index.ts";

const BOX = [500, 300, 200, 100] as const;
const SHAPES = [
  text(2, [10, 20, 300, 40], "Title"),
  group(3, BOX, panel(4, BOX), group(5, BOX, panel(6, BOX))),
  panel(7, [0, 600, 400, 0]),
];
const page = await pageOf(SHAPES, { layout: [panel(20, [0, 700, 50, 20])] });
const run = (code: string) => runLayoutScript(code, collectNodeInfos(page), { w: 1280, h: 720 }, (px) => px * 0.75);

test("changes are recorded, box on box and edit after edit", () => {
  const result =
    run(`moveBy("e_4", 5, 6); moveBy("e_2", 1, 2); setBox("e_4", { x: "12" }); resizeBy("e_2", -9999, 5); moveBy("e_7", 0, 9);
    setText("e_2", ["a\\nb", { text: "c", bold: 1, fontSize: 40, color: "ff0000", align: "justify" }, { runs: [{ text: "d", fontSize: 8 }] }]);
    setStyle("e_2", { fontSize: 24, eaFont: null }); setFill("e_4", "none"); setStroke("e_4", {});
    log("w", canvas); return [1]`);
  expect(result).toEqual({
    ops: [
      { id: "e_4", groupId: "e_3", x: 12, y: 306, w: 200, h: 100, rotation: 0 },
      { id: "e_2", x: 11, y: 22, w: 1, h: 45, rotation: 0 },
      { id: "e_7", x: 0, y: 609, w: 400, h: 0, rotation: 0 },
    ],
    edits: [
      {
        kind: "text",
        id: "e_2",
        paragraphs: [
          { runs: [{ text: "a\nb" }] },
          { runs: [{ text: "c", bold: true, fontSize: 30, color: "#ff0000" }] },
          { runs: [{ text: "d", fontSize: 6 }] },
        ],
      },
      { kind: "style", id: "e_2", style: { fontSize: 18, eaFont: null } },
      { kind: "fill", id: "e_4", groupId: "e_3", fill: "none" },
      { kind: "stroke", id: "e_4", groupId: "e_3", stroke: { color: "#000000", widthPt: 1 } },
    ],
    logs: ['w {"w":1280,"h":720}'],
    returned: "[1]",
  });
});

test.each([
  ['moveBy("e_9", 1, 1)', 'moveBy: element "e_9" does not exist'],
  ['setFill("e_6", "none")', 'setFill: "e_6" is nested inside a sub-group'],
  ["setBox(els[0].id)", "is a layout decoration element"],
  ['setBox("e_2", { w: null })', 'setBox("e_2"): w/h must be ≥ 1px'],
  ['moveBy("e_2", 1)', 'moveBy("e_2"): dy is not a valid number'],
  ['setText("e_2", [{}])', 'setText("e_2"): paragraph 1 is missing a text string'],
  ['setStyle("e_2", { eaFont: "Arial" })', "eaFont must be a CJK font family name or null"],
  ['setStyle("e_2", {})', "pass at least one style field"],
  ['setBox("e_2", { left: 5 })', 'there is no field "left"; the fields are x, y, w, h, rotation'],
  ['setStyle("e_2", { bold: true, lineHeight: 2 })', 'there is no field "lineHeight"'],
  ['setStroke("e_2", { width: 2 })', 'there is no field "width"'],
  ['setFill("e_2", "red")', "fill must be #RRGGBB or 'none'"],
  ['let s = "文"; for (let i = 0; i < 17; i++) s += s; setText("e_2", [{ runs: [{ text: s }] }])', "work limit"],
  ['let s = "\\n"; for (let i = 0; i < 12; i++) s += s; setText("e_2", s)', "work limit"],
  ["throw ''", "threw without a message"],
])("%s keeps the log and drops the changes", (code, message) => {
  expect(run(`log("before"); moveBy("e_2", 1, 1); ${code}`)).toEqual({
    ops: [],
    edits: [],
    logs: ["before"],
    error: expect.stringContaining(message),
  });
});

test("a loop over all elements isn't stopped by what the layout draws", async () => {
  const slide = await pageOf(SHAPES, { layout: [panel(20, [0, 700, 50, 20])] });
  const apply = async ({ boxes }: EditScript) => ({ error: `${boxes?.length} boxes` });
  const code = "els.forEach((el) => moveBy(el.id, 1, 1))";
  const result = await runPanelScript({ code, slide, slideIndex: 0, fitWidthPx: 1280, apply });
  expect(result).toEqual({ ok: false, error: "5 boxes" });
});

test("the panel's script is held to its scope, applied and audited", async () => {
  const opened = await openPptx(buildDeck(deckOf([SHAPES])));
  const slide = rendered(opened)[0]!;
  const { id } = panelNodeInfos(slide)[0]!;
  const apply = async (script: EditScript) => {
    const { failures } = runTxn(opened, { ops: mapScriptOps(opened, script) });
    return failures?.[0] ?? { slide: rendered(opened)[0]! };
  };
  const ask = (code: string) => {
    const [shown] = rendered(opened);
    return runPanelScript({ code, slide: shown!, slideIndex: 0, fitWidthPx: 1280, allowedIds: new Set([id]), apply });
  };

  expect(await ask("log(1)")).toEqual({ ok: false, error: "The script did not request any presentation edits." });
  expect(await ask("moveBy(els[1].id, 1, 1)")).toEqual({
    ok: false,
    error: expect.stringContaining("outside the requested AI scope"),
  });
  expect(await ask("setText(els[0].id, [{ runs: [7] }])")).toMatchObject({ ok: false });
  expect(
    await ask("moveBy(els[0].id, -100, 0); setText(els[0].id, 'New'); setStyle(els[0].id, { fontSize: 24 })"),
  ).toMatchObject({
    changedIds: [id],
    summary: expect.stringContaining(
      `Applied 1 layout change, 2 content/style changes.\n<layout-audit>⚠️ Found 1 issue(s):\n- Out of bounds: ${id}"New" 90px`,
    ),
  });
  expect(collectNodeInfos(rendered(opened)[0]!)[0]).toMatchObject({ x: -90, fontSizePx: 24 });

  // The earlier content is mentioned, but not as an instruction.
  const retitled = await ask("setText(els[0].id, 'Newer')");
  expect(retitled).toMatchObject({
    summary: expect.stringMatching(
      /^Applied 1 content\/style change\.\nYour changes caused no layout issues\.\nFound .* left alone .*:\n- Out of bounds/,
    ),
  });
});
