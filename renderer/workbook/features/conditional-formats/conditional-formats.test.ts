import { CFNumberOperator, ConditionalFormattingService } from "@univerjs/sheets-conditional-formatting";
import { afterEach, expect, test, vi } from "vitest";
import type { WorkbookBridge } from "../../../../shared/workbook/index.ts";
import { AVERAGE_RULES } from "../../../../xlsx-runtime/testing/average-rules.ts";
import { sheetXml, windowOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { onlyTable, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { installCopiedRuleOrder } from "../../grid-extensions/rules/copied-rules.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { zeroSatisfies } from "./comparisons.ts";
import { evaluateConstantArithmetic } from "./constant-arithmetic.ts";
import { installFileConditionalFormats } from "./install-rules.ts";
import { clearConditionalFormats } from "./stored-rules.ts";
import { repairColorScaleOrder } from "./thresholds.ts";

afterEach(() => {
  vi.unstubAllGlobals();
});

const column = (first: number, ...values: number[]) =>
  values.map((value, at) => `<row r="${first + at}"><c r="A${first + at}"><v>${value}</v></c></row>`).join("");

const rule = (area: string, priority: number, xml: string) =>
  `<conditionalFormatting sqref="${area}"><cfRule priority="${priority}" ${xml}</cfRule></conditionalFormatting>`;

const bar = (min: string, max: string) =>
  `type="dataBar"><dataBar><cfvo ${min}/><cfvo ${max}/><color rgb="FF638EC6"/></dataBar>`;

async function openWithRules(
  rules: string,
  { names = "", formulaMode = false, rows = column(1, 3, 9, 5), table = { after: "" } } = {},
) {
  const book = await openInGrid(
    smallWorkbook([{ name: "明细", rows, ...table, after: rules + table.after }], {
      after: names && `<definedNames>${names}</definedNames>`,
    }),
  );
  book.state.formulaMode = formulaMode;
  const host: Pick<WorkbookBridge, "readWorkbookRange"> = {
    readWorkbookRange: async ({ sessionId: _, ...request }) => book.opened.readRange(request),
  };
  vi.stubGlobal("window", Object.assign(new EventTarget(), { workbookHost: host }));
  await installFileConditionalFormats(book.runtime, book.state, "sheet-1", windowOf(book.opened).conditionalRules);
  return { ...book, rules: () => book.sheet.getConditionalFormattingRules() };
}

test("the grid has the rules in the order of their priorities in the file", async () => {
  const cell = (priority: number) => rule("A1:A3", priority, `type="expression"><formula>A1=${priority}</formula>`);
  const { rules } = await openWithRules(cell(2) + cell(3) + cell(1));
  expect(rules().map((one) => one.rule)).toMatchObject([{ value: "=A1=1" }, { value: "=A1=2" }, { value: "=A1=3" }]);
});

test("thresholds that are names or cells are shown as numbers, and unchanged in the file", async () => {
  const book = await openWithRules(
    rule("A1:A3", 1, bar('type="formula" val="MyLimit"', 'type="num" val="明细!$A$2"')) +
      rule("A1:A3", 2, 'type="cellIs" operator="lessThan" dxfId="0"><formula>$A$2</formula>'),
    { names: '<definedName name="MyLimit">明细!$A$3</definedName>' },
  );
  expect(book.rules()[0]?.rule).toMatchObject({
    config: { min: { type: "num", value: 5 }, max: { type: "num", value: 9 } },
  });
  expect(book.pending()).toBe(0);
  book.sheet.insertRowsBefore(0, 1);
  book.sheet.addConditionalFormattingRule(
    book.sheet
      .newConditionalFormattingRule()
      .whenCellEmpty()
      .setRanges([{ ...book.sheet.getRange("C1").getRange() }])
      .build(),
  );
  const { conditionalRules } = windowOf(await book.save());
  expect(conditionalRules.slice(-2)).toMatchObject([
    { ruleType: "dataBar", cfvos: [{ kind: "formula", value: "MyLimit" }, { value: "明细!$A$3" }] },
    { ruleType: "cellIs", operator: "lessThan", formulas: ["$A$3"] },
  ]);
});

test("a threshold can be the sum of a table's column", async () => {
  const table = onlyTable("表1", "A1:A3", ["金额"], { attributes: 'headerRowCount="0"' });
  const upToSum = rule("A1:A3", 1, bar('type="num" val="0"', 'type="formula" val="SUM(表1[金额])"'));
  const [shown] = (await openWithRules(upToSum, { table })).rules();
  expect(shown?.rule).toMatchObject({ config: { max: { type: "num", value: 17 } } });
});

test("rules that the grid can't show keep their priority in the file, also in a copied sheet", async () => {
  const unshown =
    '<cfRule type="iconSet" priority="2" foo="kept"><iconSet iconSet="3Unheard"><cfvo type="min"/></iconSet>';
  const cell = (priority: number) => rule("A1:A3", priority, `type="expression"><formula>A1=${priority}</formula>`);
  const book = await openWithRules(
    `${cell(1)}<conditionalFormatting sqref="B1:B3">${unshown}</cfRule></conditionalFormatting>${cell(3)}`,
  );
  book.sheet.insertRowsBefore(0, 1);
  installCopiedRuleOrder(book.runtime);
  book.workbook.duplicateSheet(book.sheet);
  for (const sheet of book.workbook.getSheets())
    sheet.addConditionalFormattingRule(
      sheet
        .newConditionalFormattingRule()
        .whenCellEmpty()
        .setRanges([sheet.getRange("C1").getRange()])
        .build(),
    );
  const saved = await book.save();
  for (const { id } of saved.file.sheets) {
    const { conditionalRules } = windowOf(saved, id);
    expect(conditionalRules.map(({ ruleType, priority }) => [ruleType, priority])).toEqual([
      ["cellIs", 1],
      ["expression", 2],
      ["iconSet", 3],
      ["expression", 4],
    ]);
    expect(conditionalRules[2]?.ranges).toMatchObject([{ startRow: 1, endRow: 3, startColumn: 1 }]);
  }
  expect(sheetXml(saved)).toContain(unshown.replace('"2"', '"3"'));

  const clear = clearConditionalFormats(book.state, book.sheet);
  expect(windowOf(await book.save()).conditionalRules).toEqual([]);
  await book.workbook.undo();
  clear?.undo();
  expect(windowOf(await book.save()).conditionalRules).toHaveLength(4);
});

test.each([
  [[3, 9, 5], { min: { type: "num", value: 0 }, max: { type: "num", value: 9 } }],
  [[-4, -1], { min: { type: "num", value: -4 }, max: { type: "num", value: 0 } }],
])("automatic bars over %j include zero", async (values, config) => {
  const automatic = rule("A1:A3", 1, bar('type="autoMin"', 'type="autoMax"'));
  expect((await openWithRules(automatic, { rows: column(1, ...values) })).rules()[0]?.rule).toMatchObject({ config });
});

test("empty cells count as zero in comparisons", async () => {
  const cellIs = (operator: string, value: number, priority: number) =>
    rule("B2:B9", priority, `type="cellIs" operator="${operator}"><formula>${value}</formula>`);
  const { rules } = await openWithRules(cellIs("lessThan", 5, 1) + cellIs("greaterThan", 5, 2));
  expect(rules().map((one) => one.rule)).toMatchObject([
    { subType: "formula", value: "=B2<5" },
    { subType: "number", operator: "greaterThan", value: 5 },
  ]);
  expect(zeroSatisfies(CFNumberOperator.notBetween, 3, -3)).toBe(true);
});

test.each(AVERAGE_RULES)("a format for values beside their average: %s %j", async (attributes, values, rows) => {
  const { runtime, workbook, sheet } = await openWithRules(rule("A1:A10", 1, `type="aboveAverage" ${attributes}>`));
  sheet.getRange(0, 0, values.length, 1).setValues(values.map((value) => [value ?? ""]));
  const formats = runtime.univer.__getInjector().get(ConditionalFormattingService);
  const lookOf = (row: number) => formats.composeStyle(workbook.getId(), sheet.getSheetId(), row, 0)?.style ?? {};
  const formatted = () => values.flatMap((_, row) => ("ol" in lookOf(row) ? [row + 1] : []));
  await expect.poll(formatted).toEqual(rows);
});

test("a rule for values some deviations below average keeps its limit in the file, also with another colour", async () => {
  const own = 'type="aboveAverage" aboveAverage="0" stdDev="2"';
  const book = await openWithRules(rule("A1:A3", 1, `foo="kept" ${own}>`));
  const [shown] = book.rules();
  if (shown?.rule.type !== "highlightCell") throw new Error("The rule is not shown.");
  book.sheet.setConditionalFormattingRule(shown.cfId, { ...shown, stopIfTrue: true });
  expect(sheetXml(await book.save())).toContain(`<cfRule priority="1" foo="kept" ${own} stopIfTrue="1"`);
  const style = { bg: { rgb: "#FF0000" } };
  book.sheet.setConditionalFormattingRule(shown.cfId, { ...shown, rule: { ...shown.rule, style } });
  const changed = await book.save();
  expect(sheetXml(changed)).toContain('stdDev="2"');
  expect(windowOf(changed).conditionalRules).toMatchObject([{ operator: "lessThan", deviations: -2 }]);
});

test.each([
  ["=(10+20)/2", 15],
  ["1/0", undefined],
  ["2*(3", undefined],
  ["=-(2*3)", -6],
  ["2+3*4-1", 13],
  ["SUM(1)", undefined],
])("%s", (text, result) => expect(evaluateConstantArithmetic(text)).toBe(result));

test.each([
  [
    ["10", "5", "20"],
    ["9.99999999", "10", "20"],
  ],
  [
    ["1", "2", "3"],
    ["1", "2", "3"],
  ],
])("the thresholds %j of a colour scale are put in ascending order", (given, expected) => {
  const steps = given.map((value) => ({ kind: "num", value }));
  expect(repairColorScaleOrder(steps).map(({ value }) => value)).toEqual(expected);
});
