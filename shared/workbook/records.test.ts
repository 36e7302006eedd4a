import { expect, it } from "vitest";
import * as records from "./index.ts";

const id = "123e4567-e89b-42d3-a456-426614174000";
const digest = "a".repeat(64);
const lists =
  "edits structuralOps chartEdits visualEdits visualAdditions tableAdditions pivotAdditions sheetOps sheetOrder filterStates hyperlinkEdits cfStates dvStates pageSetupStates noteStates formulaValues pivotCacheRefreshPaths pivotRefreshUpdates sheetProtections";
const payload = { ...Object.fromEntries(lists.split(" ").map((name) => [name, []])), definedNamesState: null };
const handoff = {
  source: { workbookSessionId: "w", rendererEpoch: 1, sessionId: id, sha256: digest },
  capture: { saveId: id, mutationRevision: 2, payloadDigest: digest, userStateDigest: digest },
  target: { kind: "current", expectedDigest: null, lastPersistedSaveId: null },
  payload,
};
const move = { kind: "move-rows", sheetId: "s", index: 10, count: 3 };
const range = { startRow: 0, endRow: 19, startColumn: 0, endColumn: 1000 };

it.each([
  [records.workbookSaveHandoffRequestSchema, { ...handoff, intent: "edits" }, ["A save needs at least one edit."]],
  [records.workbookSaveHandoffRequestSchema, { ...handoff, intent: "rewrite-baseline" }, undefined],
  [records.workbookSaveHandoffRequestSchema, { size: 1n }, ["Save handoff must be JSON serializable."]],
  [
    records.workbookSaveRequestSchema,
    { ...payload, sessionId: id, mode: "save", sheetOps: [{ kind: "reorder-sheets" }] },
    ["Sheet operations need the final sheet order."],
  ],
  [
    records.saveDecisionAckSchema,
    {
      status: "applied",
      decision: { decisionId: id, action: "accept" },
      result: { status: "commit-unknown", saveId: id },
    },
    ["Recorded decision and save outcome disagree."],
  ],
  [
    records.workbookStructuralOpSchema,
    { ...move, before: 13 },
    ["A row move target must lie outside the moved block."],
  ],
  [records.workbookStructuralOpSchema, { ...move, before: 14 }, undefined],
  [
    records.workbookChartEditSchema,
    { chartPath: "xl/charts/a.xml", seriesColors: {} },
    ["A chart edit needs at least one property."],
  ],
  [records.workbookChartEditSchema, { chartPath: "xl/charts/a.xml", gridlines: false }, undefined],
  [records.printTitleSpansSchema, "A:XFE", ["Invalid print titles (rows, columns, or both)."]],
  [records.workbookRangeRequestSchema, { sessionId: id, sheetId: "s", range }, ["Range exceeds 20000 cells."]],
])("checks the rules of record %#", (schema, value, messages) => {
  expect(schema.safeParse(value).error?.issues.map(({ message }) => message)).toEqual(messages);
});

it("takes a save with large pictures and long charts", () => {
  const sides = ["fromRow", "fromColumn", "toRow", "toColumn"];
  const anchor = Object.fromEntries(sides.flatMap((side) => [side, `${side}Offset`]).map((name) => [name, 0]));
  const base64 = "A".repeat(17_000_000);
  const picture = { sheetId: "s", anchor, image: { mediaType: "image/png", base64 } };
  const long = { name: "", values: Array(2000).fill(1), categories: [] };
  const short = { ...long, values: [1] };
  const chart = {
    sheetId: "s",
    anchor,
    chart: { chartType: "line", title: "", series: [long, ...Array(30).fill(short)] },
  };
  const visualAdditions = [picture, picture, chart];
  const save = { ...handoff, intent: "edits", payload: { ...payload, visualAdditions } };
  expect(records.workbookSaveHandoffRequestSchema.safeParse(save).error?.issues).toBeUndefined();
});

const group = { si: 0, row: 5, column: 2, formula: "=A1", runs: [{ column: 2, startRow: 5, endRow: 9 }] };

it.each([
  ["orphan master metadata", [], group],
  ["master body mismatch", [{ row: 5, column: 2, formula: "=A2" }], group],
  ["compact follower has expanded formula", [{ row: 9, column: 2, formula: "=A5" }], group],
  ["runs must be sorted and disjoint", [], { ...group, runs: [...group.runs, { column: 2, startRow: 9, endRow: 12 }] }],
])("refuses a formula read: %s", (reason, cells, one) => {
  expect(() =>
    records.validateFormulaRead({ cells, sharedGroups: [one], indexingComplete: true }, { kind: "formulas" }),
  ).toThrow(reason);
});

it("counts the bytes of JSON without writing it", () => {
  const value = { skipped: undefined, text: 'é"中😀\ud800\n\u0001', list: [1e21, null, false, {}] };
  const size = new TextEncoder().encode(JSON.stringify(value)).length;
  expect(records.encodedFormulaBytes(value, size)).toBe(size);
  expect(() => records.encodedFormulaBytes(value, size - 1)).toThrow("encoded byte budget exceeded");
});
