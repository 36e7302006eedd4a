/** Formulas without stored results, as other programs write them. All engines have to return the same results. */
import { afterEach, expect, test, vi } from "vitest";
import { type CellScalar, cellAddress, columnLabel } from "../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { recalculate } from "../../../xlsx-runtime/sidecar/recalculation/recalculate.ts";
import { COMMON_RESULTS, commonFormulas, FORMULA_PLACE } from "../../../xlsx-runtime/testing/common-formulas.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { openComputed } from "../saving/testing/edit-and-compare.ts";

afterEach(() => vi.unstubAllGlobals());

/** Formulas in row 3 of the sheet 计算, each in its own column from F on. */
const IN_ROW_3: readonly (readonly [formula: string, result: CellScalar])[] = [
  // If a function or an operator needs a single value, it uses the one in the formula's row.
  ["SUMIF(明细!$A$2:$A$5,C:C,明细!$B$2:$B$5)", 11],
  ["SUMIFS(明细!B:B,明细!A:A,地区,明细!B:B,&quot;&gt;&quot;&amp;A:A/10)", 11],
  ["COUNTIFS(地区,C:C,单价,A:A)", 1],
  ["VLOOKUP(地区,明细!$A:$B,2,0)", 11],
  ["INDEX(明细!$B$2:$B$5,数量+1)", 11],
  ["LOOKUP(数量,{0,2,3},{&quot;低&quot;,&quot;中&quot;,&quot;高&quot;})", "中"],
  ["CHOOSE(数量,单价,单价*2)", 40],
  ["RANK(单价,单价)", 3],
  ["IFERROR(单价/(数量-2),&quot;-&quot;)", "-"],
  ["ISERROR(1/(数量-1))", false],
  ["IF(AND(A:A&gt;=20,B:B&lt;3),&quot;是&quot;,&quot;否&quot;)", "是"],
  ["IF(地区=&quot;西&quot;,单价,数量)", 20],
  ["单价/SUM(单价)", 0.2],
  ["-单价%+税率*10", 0.8],
  ["MAX(单价-数量,0)", 18],
  ["TEXT(单价,&quot;0.0&quot;)&amp;C:C", "20.0西"],
  ["明细!$B$2:$B$5", 7],
  ["_xlfn.SINGLE(单价)+1", 21],
  // In a row, it uses the value in the formula's column.
  ["SUM($A$8:$ZZ$8)/$A$8:$ZZ$8", 46],
  // Functions for ranges use all values. This is also the case for arguments that can't refer to a single row, even if
  // the formula isn't marked as an array formula.
  ["SUMPRODUCT((地区=&quot;东&quot;)*单价)", 40],
  ["LOOKUP(1,0/(明细!$A$2:$A$5=&quot;东&quot;),明细!$B$2:$B$5)", 13],
  ["SUM((明细!$A$2:$A$5=&quot;东&quot;)*明细!$B$2:$B$5)", 20],
  ["SUM((地区=&quot;东&quot;)*单价)", 40],
  ["MAX(IF(地区=&quot;东&quot;,单价))", 30],
  ["INDEX(明细!B2:B5,MATCH(1,(明细!A2:A5=&quot;东&quot;)*(明细!B2:B5&gt;7),0))", 13],
  ["SMALL(计算:明细!B2:B3,3)", 5],
  // If the result itself has several values, the first one is used.
  ["TRANSPOSE(B2:B5)", 1],
  ["FREQUENCY(B2:B5,3)", 3],
  // The cells of a defined name can depend on the formula's position.
  ["本行单价*2", 40],
  ["单价至此", 30],
  ["单价占比", 0.2],
  // A name may be the letter of a column, which still means the column in A:A and B$2.
  ["SUM(明细!B$2:B$5)*B", 18],
];
const MARKED = ["SUM(A2:A5*B2:B5)", 300] as const;

const NAMES = {
  ...{ 单价: "计算!$A$2:$A$5", 数量: "计算!$B$2:$B$5", 地区: "计算!$C$2:$C$5", 税率: "0.1" },
  ...{ 本行单价: "计算!$A1", 单价至此: "SUM(计算!$A$2:$A1)", 单价占比: "本行单价/SUM(单价)" },
  ...{ A: "计算!$B$2", B: "0.5" },
};

const FIRST = 5;
const value = (address: string, content: string | number) =>
  typeof content === "number"
    ? `<c r="${address}"><v>${content}</v></c>`
    : `<c r="${address}" t="str"><v>${content}</v></c>`;
const row = (at: number, cells: readonly string[]) => `<row r="${at}">${cells.join("")}</row>`;
const record = (at: number, values: readonly (string | number)[], more = "") =>
  row(at, [...values.map((one, column) => value(cellAddress(at - 1, column), one)), more]);

function received(): Uint8Array {
  const formulas = IN_ROW_3.map(([text], at) => `<c r="${cellAddress(2, FIRST + at)}"><f>${text}</f></c>`).join("");
  const names = Object.entries(NAMES).map(([name, text]) => `<definedName name="${name}">${text}</definedName>`);
  const columns = Array.from({ length: 46 }, (_, at) => value(`${columnLabel(at)}8`, 2));
  return smallWorkbook(
    [
      {
        name: "计算",
        rows: [
          record(2, [10, 1, "东"]),
          record(3, [20, 2, "西"], formulas),
          record(4, [30, 3, "东"], `<c r="F4"><f t="array" ref="F4">${MARKED[0]}</f></c>`),
          record(5, [40, 4, "南"]),
          row(7, ['<c r="F7"><f>单价</f></c>']),
          row(8, columns),
        ].join(""),
      },
      {
        name: "明细",
        rows: [record(2, ["南", 5]), record(3, ["东", 7]), record(4, ["西", 11]), record(5, ["东", 13])].join(""),
      },
    ],
    { after: `<definedNames>${names.join("")}</definedNames>` },
  );
}

const EXPECTED = Object.fromEntries([
  ...IN_ROW_3.map(([text, result], at) => [`${cellAddress(2, FIRST + at)} ${text}`, result]),
  ["F4", MARKED[1]],
  ["F7", "#VALUE!"],
]);
const labelOf = (at: number, column: number) =>
  at === 2 ? `${cellAddress(at, column)} ${IN_ROW_3[column - FIRST]?.[0]}` : cellAddress(at, column);
const rounded = (result: unknown) => (typeof result === "number" ? Number(result.toFixed(9)) : result);

test("the page computes formulas of files correctly", async () => {
  const { runtime, workbook } = await openComputed(received());
  const found = Object.keys(EXPECTED).map((label) => {
    const { v, t } =
      workbook
        .getSheets()[0]
        ?.getRange(label.split(" ")[0] ?? "")
        .getCellData() ?? {};
    return [label, rounded(t === 3 ? v === 1 : v)];
  });
  expect(Object.fromEntries(found)).toEqual(EXPECTED);
  runtime.univer.dispose();
});

test("a name that refers to the cell above still works after the sheet was renamed", async () => {
  const rows = [record(1, [2]), row(2, ['<c r="A2"><f>上一格*2</f></c>'])].join("");
  const after = '<definedNames><definedName name="上一格">明细!A1048576</definedName></definedNames>';
  const { runtime, workbook, calculation } = await openComputed(smallWorkbook([{ name: "明细", rows }], { after }));
  const [sheet] = workbook.getSheets();
  sheet?.setName("七月 明细");
  sheet?.getRange("A1").setValue(3);
  await calculation.settled();
  expect(sheet?.getRange("A2").getValue()).toBe(6);
  runtime.univer.dispose();
});

test("the sidecar computes formulas of files correctly, without a page", async () => {
  const range = { startRow: 2, endRow: 6, startColumn: FIRST, endColumn: FIRST + IN_ROW_3.length };
  const { cells } = await recalculate(await openWorkbookBytes(received(), "a.xlsx"), {
    edits: [],
    reads: [{ sheetId: "sheet-1", range }],
  });
  const found = cells.map(({ row, column, formatted, number }) => [
    labelOf(row, column),
    rounded(number ?? (/^(TRUE|FALSE)$/.test(formatted) ? formatted === "TRUE" : formatted)),
  ]);
  expect(Object.fromEntries(found)).toEqual(EXPECTED);
});

/** The result with the 12 digits that people see. */
const written = (result: unknown) =>
  typeof result === "number" ? String(Number(result.toPrecision(12))) : String(result);

test("common formulas have the same results on the page and without one", async () => {
  const formulas = Object.keys(COMMON_RESULTS);
  const { row, column } = FORMULA_PLACE;
  const { runtime, workbook } = await openComputed(commonFormulas());
  const [sheet] = workbook.getSheets();
  const onPage = formulas.map((formula, at) => {
    const { v, t } = sheet?.getRange(row + at, column).getCellData() ?? {};
    return [formula, written(t === 3 ? v === 1 : v).replace(/^(?:true|false)$/, (truth) => truth.toUpperCase())];
  });
  expect(Object.fromEntries(onPage)).toEqual(COMMON_RESULTS);
  runtime.univer.dispose();
  const range = { startRow: row, endRow: row + formulas.length - 1, startColumn: column, endColumn: column };
  const { cells } = await recalculate(await openWorkbookBytes(commonFormulas(), "a.xlsx"), {
    edits: [],
    reads: [{ sheetId: "sheet-1", range }],
  });
  const withoutPage = cells.map((cell) => [formulas[cell.row - row], written(cell.number ?? cell.formatted)]);
  expect(Object.fromEntries(withoutPage)).toEqual(COMMON_RESULTS);
});
