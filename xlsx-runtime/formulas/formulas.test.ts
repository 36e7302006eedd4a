import { expect, test } from "vitest";
import {
  claimTableName,
  correctFormula,
  followedName,
  formulaElsewhere,
  formulaFault,
  formulaShifter,
  type Interval,
  inCapitals,
  indexAfter,
  invertShift,
  joinShifts,
  meaningForCell,
  movedFormula,
  nameOwnTable,
  offsetFormula,
  outOfTable,
  renameSheets,
  renameTableColumns,
  type Shift,
  shiftFormula,
  shiftInterval,
  shiftTable,
  shortenThisRow,
  shownFormula,
  signedFormula,
  sortedFormula,
  spellOutSpans,
  splitShift,
  storedFormula,
  withinItsSheet,
  worksOnArrays,
} from "./index.ts";

test.each([
  ["A1+$B$1+C$2", 1, 1, "B2+$B$1+D$2"],
  ["Data!A1:B2", -1, 0, "Data!#REF!"],
  ["SUM(A:A,2:3)", 1, 0, "SUM(A:A,3:4)"],
  [`"A1"&'Q''s A1'!A1&Sales[[#All],[A1]]`, 1, 0, `"A1"&'Q''s A1'!A2&Sales[[#All],[A1]]`],
  ["LOG10(A1)+ZZZ1+1E5+税A1", 1, 0, "LOG10(A2)+ZZZ1+1E5+税A1"],
])("copies %s", (formula, rows, columns, copy) => expect(offsetFormula(formula, rows, columns)).toBe(copy));

test.each([
  ["A5*$B$1+Data!A5+'Q 1'!A5:B6", "A2*$B$1+Data!A5+'Q 1'!A5:B6"],
  ["SUM(Jan:Mar!B5)+[1]Data!A5+SUM(5:5)+Sales[Units]", "SUM(Jan:Mar!B5)+[1]Data!A5+SUM(2:2)+Sales[Units]"],
])("sorts %s", (formula, sorted) => expect(sortedFormula(formula, -3)).toBe(sorted));

test.each([
  ["Data", "B3+$C$4+A2+B3:D3+SUM(B:B)+data!B3", "D8+$E$9+A2+B3:D3+SUM(B:B)+Data!D8"],
  ["Q 1", "B3+$C$4+A2+Other!B3+data!A2", "D8+$E$9+Data!A2+Other!B3+data!A2"],
])("moves cells to the sheet %s: %s", (sheetName, formula, moved) => {
  const cut = { sheetName: "Data", area: { startRow: 2, endRow: 3, startColumn: 1, endColumn: 2 } };
  expect(movedFormula(formula, cut, { sheetName, rows: 5, columns: 2 })).toBe(moved);
});

test.each<[string, Shift, string]>([
  [
    "SUM($A$2:A5)+Other!A5+[1]Data!A5+data!A5",
    { axis: "row", start: 2, delta: 2 },
    "SUM($A$2:A7)+Other!A5+[1]Data!A5+data!A7",
  ],
  ["A3+SUM(A3:A9,A:A)", { axis: "row", start: 1, delta: -2 }, "#REF!+SUM(A2:A7,A:A)"],
  ["SUM(B:D,C1)", { axis: "column", start: 1, delta: -1 }, "SUM(B:C,B1)"],
  ["SUM(A2:A5)+A3+A6", { axis: "row", index: 2, count: 1, before: 9 }, "SUM(A2:A4)+A9+A5"],
])("shifts %s", (formula, shift, shifted) => {
  expect(shiftFormula(formula, (sheet = "data") => (sheet.toLowerCase() === "data" ? [shift] : []))).toBe(shifted);
});

test("many formulas are adjusted in the same way as single ones", () => {
  const shifts: readonly Shift[] = [
    { axis: "row", start: 4, delta: 2 },
    { axis: "row", start: 4, delta: -3 },
    { axis: "row", index: 3, count: 2, before: 9 },
    { axis: "column", start: 0, delta: 1 },
    { axis: "column", start: 1, delta: -1 },
  ];
  const texts = [
    "ROUND(A#*$B#,2)+SUM(C$1:C#)+SUM(C#:C5)",
    "VLOOKUP(A#,Data!A:C,3,0)+Data!$A$6+Other!A#",
    "LOG10(1)+LOG10(2)+SUM(5:5)+A#",
    "'Q5 x'!A#+'Q6 x'!A#",
    'IF(A#>5,"A#",a#)+T[Col B5]+Tax2024+A987001',
  ];
  for (const shift of shifts) {
    const shiftsOf = (sheet = "Data") => (sheet === "Data" || sheet === "Q5 x" ? [shift] : []);
    const shifted = formulaShifter(shiftsOf);
    for (let row = 1; row < 12; row++)
      for (const text of texts) {
        const formula = text.replaceAll("#", `${row}`);
        expect(shifted(formula)).toBe(shiftFormula(formula, shiftsOf));
      }
  }
});

test("adjusts formulas to renamed and removed sheets", () => {
  const sheets = [
    { from: "Jan", to: "Feb" },
    { from: "Feb", to: "Q's" },
    { from: "Mar", to: undefined },
  ];
  expect(renameSheets('Jan!A1+Feb!Total+Mar!A1+SUM(Jan:Mar!B2)&"Jan!A1"', sheets)).toBe(
    `Feb!A1+'Q''s'!Total+#REF!+SUM('Feb:Q''s'!B2)&"Jan!A1"`,
  );
});

test.each([
  ["SUM(Jan:Mar!B2,'Jan:Feb'!A:A)", "SUM(Jan!B2,Feb!B2,Mar!B2,Jan!A:A,Feb!A:A)"],
  ['COUNT(IF(A1=")",1), Mar:Feb!A1 )+Jan!A1', 'COUNT(IF(A1=")",1), Feb!A1,Mar!A1 )+Jan!A1'],
  ...["SUM(Jan:Mar!B2*2)", "VLOOKUP(1,Jan:Mar!A:B,2)", "SUM(Jan:May!A1)", "SUM(A1:Jan!B2)"].map((same) => [same, same]),
])("lists the sheets between the first and last one of %s", (formula, spelled) => {
  expect(spellOutSpans(formula ?? "", ["Jan", "Feb", "Mar"])).toBe(spelled);
});

test.each([
  ["above the header", { index: 3, count: 1, before: 1 }, [2, 6, 1, 1]],
  ["below the totals", { index: 3, count: 2, before: 7 }, [1, 4, 1, 1]],
  ["within the table", { index: 3, count: 1, before: 2 }, [1, 6, 1, 1]],
  ["and all of them, above the header", { index: 2, count: 4, before: 1 }, [1, 6, 0, 1]],
])("records are moved %s", (_, move, expected) => {
  const area = { startRow: 1, endRow: 6, startColumn: 0, endColumn: 1 };
  const after = shiftTable({ area, headerRows: 1, totalsRows: 1, columns: ["City", "Tax"] }, { axis: "row", ...move });
  expect([after?.area.startRow, after?.area.endRow, after?.headerRows, after?.totalsRows]).toEqual(expected);
});

test("new columns of a table are named in the language of the file", () => {
  const area = { startRow: 0, endRow: 3, startColumn: 0, endColumn: 1 };
  const shift = { axis: "column", start: 1, delta: 2 } as const;
  const after = (columns: string[]) => shiftTable({ area, headerRows: 1, totalsRows: 0, columns }, shift)?.columns;
  expect(after(["城市", "列1"])).toEqual(["城市", "列2", "列3", "列1"]);
  expect(after(["City", "Tax"])).toEqual(["City", "Column1", "Column2", "Tax"]);
});

test.each([
  ['[[#This Row],Net]*SUM([Tax])&"[Net]"', 'Sales[[#This Row],[Net]]*SUM(Sales[Tax])&"[Net]"'],
  ["[[#This Row],[Net]:[Tax]]+Sales[Net]+[1]Data!A1", "Sales[[#This Row],[Net]:[Tax]]+Sales[Net]+[1]Data!A1"],
])("columns without a table name get that of the formula's own table: %s", (stored, named) => {
  expect(nameOwnTable(stored, "Sales", ["Net", "Tax"])).toBe(named);
});

test("renames and removes the columns of one table", () => {
  const columns = new Map([
    ["net", "Net #"],
    ["tax", null],
  ]);
  expect(renameTableColumns("Sales[@Net]+Sales[Net]+Other[Net]+Sales[Tax]", "Sales", columns)).toBe(
    "Sales[@[Net '#]]+Sales[Net '#]+Other[Net]+#REF!",
  );
});

test("newer functions are stored with a prefix and shown without it", () => {
  const stored = storedFormula('=IFS(SORT(A1),"IFS(",_xlfn.UNKNOWN(1))');
  expect(stored).toBe('_xlfn.IFS(_xlfn._xlws.SORT(A1),"IFS(",_xlfn.UNKNOWN(1))');
  expect(shownFormula(stored)).toBe('IFS(SORT(A1),"IFS(",_xlfn.UNKNOWN(1))');
  // Files don't have this function. DOLLAR has the same result in China.
  expect(storedFormula("=rmb(A1)")).toBe("DOLLAR(A1)");
});

test.each([
  [
    'LET(x,x+1,a,SUM(A:A)*x,a+X+Data!x&"x")+x',
    '_xlfn.LET(_xlpm.x,x+1,_xlpm.a,SUM(A:A)*_xlpm.x,_xlpm.a+_xlpm.X+Data!x&"x")+x',
  ],
  ["AGGREGATE(9,6,A1:A3)", "_xlfn.AGGREGATE(9,6,A1:A3)"],
  ["LET(text,{1,2},n,A$1,TEXT(text,n))", "_xlfn.LET(_xlpm.text,{1,2},_xlpm.n,A$1,TEXT(_xlpm.text,_xlpm.n))"],
  [
    "LET(f,LAMBDA(税, [b],税*b),IFNA(f(1),#N/A))",
    "_xlfn.LET(_xlpm.f,_xlfn.LAMBDA(_xlpm.税, _xlop.b,_xlpm.税*_xlpm.b),_xlfn.IFNA(_xlpm.f(1),#N/A))",
  ],
  ["SUM('a#b'!$A$1#)+Data!#REF!", "SUM(_xlfn.ANCHORARRAY('a#b'!$A$1))+Data!#REF!"],
])("%s is stored with the file format's prefixes, and shown without them", (shown, stored) => {
  expect(storedFormula(shown)).toBe(stored);
  expect(storedFormula(stored)).toBe(stored);
  expect(shownFormula(stored)).toBe(shown);
});

test("functions and cells are written in capitals, but not texts and names", () => {
  expect(
    inCapitals("=sumifs(data!b:b,data!$a1:a9,\"sum(a1)\")+if(true,'sum(a1'!b2,let(rate,1,rate*mine(sales[sum])))"),
  ).toBe("=SUMIFS(data!B:B,data!$A1:A9,\"sum(a1)\")+IF(TRUE,'sum(a1'!B2,LET(rate,1,rate*mine(sales[sum])))");
});

test("a name without $ is relative to each formula, and keeps its distance when rows are inserted", () => {
  const below = (formula: string) => shiftFormula(formula, () => [{ axis: "row", start: 0, delta: 2 }]);
  const names = ["Data!XFD1", "Data!$A1048576*2", "Data!B$3:Data!$B$4"];
  expect(names.map((meaning) => meaningForCell(meaning, { row: 4, column: 2 }))).toEqual([
    ...["Data!B5", "Data!$A4*2", "Data!D$3:Data!$B$4"],
  ]);
  expect(names.map((meaning) => followedName(meaning, below))).toEqual([
    ...["Data!XFD1", "Data!$A1048576*2", "Data!B$5:Data!$B$6"],
  ]);
});

test("@ is stored in its long form", () => {
  expect(storedFormula('Sales[@Net]+[@[a b]:[c]]+Sales[@]+@A1:A9&"[@x]"')).toBe(
    'Sales[[#This Row],[Net]]+[[#This Row],[a b]:[c]]+Sales[#This Row]+_xlfn.SINGLE(A1:A9)&"[@x]"',
  );
});

test.each([
  ["=Sales[[#This Row],[Net]]*Rates[[#This Row],[Net]]", "=[@Net]*Rates[@Net]"],
  ["=SUM(sales[[#This Row],[a b]:[c]],Sales[Net])+Sales[#This Row]", "=SUM([@[a b]:[c]],Sales[Net])+[@]"],
  ["=Sales[[#This Row],[Net '[EUR']]]&\"Sales[[#This Row],[Net]]\"", "=[@[Net '[EUR']]]&\"Sales[[#This Row],[Net]]\""],
  ["=Sales[@Net]+Sales[[#Headers],[Net]]+A1", "=[@Net]+Sales[[#Headers],[Net]]+A1"],
])("in its table, %s is shown as %s, which refers to the same cells", (formula, shown) => {
  expect(shortenThisRow(formula, "Sales")).toBe(shown);
  const typed = storedFormula(nameOwnTable(shown, "Sales", ["Net"]));
  expect(typed.toLowerCase()).toBe(storedFormula(formula).toLowerCase());
});

test.each([
  ["_xlfn.UNIQUE(A1:A9)", true],
  ["Data!A1:A9", true],
  ['SUM(IF(A1:A9="x",1))', true],
  ['SUM(A1:A9)*2&"SORT("', false],
  ["SUMPRODUCT(A1:A9*B1:B9)", false],
  ["Jan:Mar!A1*2", false],
])("%s works on arrays: %s", (formula, does) => expect(worksOnArrays(formula)).toBe(does));

test.each([
  ...["=IF(A1,,3)+SUM(A1:B2 B1:C3,Sheet2!A:A)", "=-{1,2;-3,4}%", "=(A1,B2)", "=LAMBDA(x,x+1)(2)", "=PI()*1.5E+3"],
  ...["=SUM(,)+IF(A1,)", "=VLOOKUP(A1,(B:C,D:E),{1,2,3;4,5,6})", "=MyFunction()+My.SUM()"],
  ...[
    "=表1[金额（元）]+[@[a(b]]",
    `='It''s (new'!A1#&"（;"`,
    "=[1]Data!A1+#REF!+Data!#REF!",
    "='2024'!A1+'[1]a b'!Rate",
  ],
])("%s is valid in a file, and isn't corrected", (formula) => {
  expect(formulaFault(formula)).toBeUndefined();
  expect(correctFormula(formula)).toBe(formula);
});

test.each([
  ["=SUM（B2：B4）", "foreign", "=SUM(B2:B4)"],
  ['＝IF（A1="（"，‘一 月’!A1，“小”', "foreign", undefined],
  ['=IF（A1="（"，1，“小”', "foreign", '=IF(A1="（",1,"小")'],
  ["=ROUND(SUM(A1,2),3", "missing", "=ROUND(SUM(A1,2),3)"],
  ["=IF(A1>1;2;3)", "foreign", undefined],
  ["=A2×2", "foreign", undefined],
  ["=SUM(B2:", "ends early", undefined],
  ["=SUM(B2:)", "no value", undefined],
  ["=1+", "ends early", undefined],
  ["=*3", "no value", undefined],
  ['="abc', "open text", undefined],
  ['="a""', "open text", undefined],
  ["=A1)", "too many", undefined],
  ["=SUM({1,2)", "missing", undefined],
  ["=SUM({1,(2}", "missing", undefined],
  ["=A1 3", "no operator", undefined],
  ["=2x", "no operator", undefined],
  ["=(1,2)", "foreign", undefined],
  ["=1+SUM( )", "few arguments", undefined],
  ["=_xlfn.XLOOKUP(A1,B:B)", "few arguments", undefined],
  ["=IF(SUM(A1,2),(1+2)*3,4,)", "many arguments", undefined],
  ["=SUM(A1,[二月.xlsx]Data!A1:A3)", "other workbook", undefined],
  ["='D:\\账\\[二月.xlsx]a b'!A1", "other workbook", undefined],
])("%s may not: %s", (text, kind, corrected) => {
  expect(formulaFault(text)?.kind).toBe(kind);
  const after = correctFormula(text);
  expect(formulaFault(after) ? undefined : after).toBe(corrected);
});

test("files need quotes around names of sheets that begin with a digit, or look like a cell", () => {
  const typed = '=SUM(1月:3月!B7)+Q1!$A$1+2月!税率+销售!A1+[1]Data!A1&"1月!B7"';
  expect(formulaFault(typed)).toBeUndefined();
  expect(correctFormula(typed)).toBe("=SUM('1月:3月'!B7)+'Q1'!$A$1+'2月'!税率+销售!A1+[1]Data!A1&\"1月!B7\"");
  expect(correctFormula("=SUM（1月！B7）")).toBe("=SUM('1月'!B7)");
});

test.each([
  ["+D1+D2", "=+D1+D2"],
  [" -5-6 ", "=-5-6"],
  ["+SUM(D1:D2", "=+SUM(D1:D2)"],
  ["＋D1－（2）", "=+D1-(2)"],
  ["-'1 月'!B2*2024!C3%", "=-'1 月'!B2*'2024'!C3%"],
  ["+单价*3", "=+单价*3"],
  ["-SUM(表1[金额])", "=-SUM(表1[金额])"],
  ["+1200-300-50.5", "=+1200-300-50.5"],
  ["+86-138", "=+86-138"],
  ["-3*2^-1", "=-3*2^-1"],
  // People see these errors.
  ["+D1+", "=+D1+"],
  ["+SUM(D1))", "=+SUM(D1))"],
])("%s is a formula", (text, formula) => {
  expect(signedFormula(text, (word) => word === "单价")).toBe(formula);
});

test.each([
  ...[
    "-",
    "+",
    "--",
    "-待定",
    "-备注[1]",
    "-SUM",
    "-n/a",
    "- B2 楼",
    "-张三（财务）",
    '-"空"',
    "-1.5万",
    "-3月5日",
    "-1:30",
  ],
  ...["+86 138 0013 8000", "+86-138-0013-8000", "+86-13800138000", "+86-(10)-62345678-801", "+852-2345-6789"],
  ...["+1-800-555-0199", "-0571-88776655", "-6222021234567890123", "5-6", "=A1"],
])("%s isn't a formula", (text) => {
  expect(signedFormula(text, () => false)).toBeUndefined();
});

test.each([
  ["Sales", "Sales3"],
  ["Tax", "Tax_2"],
  ["Rent", "Rent"],
])("a copy of the table %s is called %s", (name, copy) => {
  expect(claimTableName(name, new Set(["sales", "sales2", "tax"]))).toBe(copy);
});

const RECORDS = { startRow: 4, endRow: 9, startColumn: 0, endColumn: 3 };

test.each([
  ["to another sheet, with its record", "Data", 1, 3, RECORDS, "=B2*C2+SUM(Sales[Units])+D5"],
  ["beside the table, with its record", "Sheet1", 6, 10, RECORDS, "=I7*J7+SUM(Sales[Units])+D5"],
  ["to another sheet, alone", "Data", 1, 3, { ...RECORDS, startColumn: 3 }, undefined],
  ["to another row beside the table, alone", "Sheet1", 7, 10, { ...RECORDS, startColumn: 3 }, undefined],
  ["out of a filtered table", "Data", 1, 3, undefined, undefined],
  [
    "within the table",
    ...(["Sheet1", 7, 3, RECORDS, "=Sales[[#This Row],[Units]]*[@Price]+SUM(Sales[Units])+D5"] as const),
  ],
] as const)("a formula that reads its own record is pasted %s", (_, sheetName, row, column, copied, expected) => {
  const place = { sheetName: "Sheet1", area: { startRow: 3, endRow: 9, startColumn: 0, endColumn: 3 } };
  const table = { name: "Sales", ...place, headerRows: 1, totalsRows: 0, columns: ["Id", "Units", "Price", "Amount"] };
  const formula = "=Sales[[#This Row],[Units]]*[@Price]+SUM(Sales[Units])+D5";
  const from = { sheetName: "Sheet1", row: 5, column: 3 };
  expect(outOfTable(formula, [table], from, { sheetName, row, column }, copied)).toBe(expected);
});

test.each([
  ["=Rates!B2*2", 1, 2, undefined],
  ["=Data!B2*'Data'!$C$2+SUM(B$1:B$3)", 1, 2, "=B2*$C$2+SUM(B$1:B$3)"],
  ["=B2*$C$2+SUM(B$1:B$3)", 5, 3, "=C6*$D$6+SUM(C$5:C$7)"],
  ["=SUM(B2:F2)", 5, 2, "=SUM(B6:F6)"],
  ["=B2*$F$1", 5, 2, undefined],
  ["=A2+B9", 1, 0, undefined],
])("%s is adjusted to row %i, column %i of another workbook", (formula, row, column, expected) => {
  const text = withinItsSheet(formula, "data");
  const copied = { startRow: 0, endRow: 2, startColumn: 1, endColumn: 2 };
  expect(text && formulaElsewhere({ text, row: 1, column: 2, copied }, { row, column })).toBe(expected);
});

test("removing or restoring several groups of rows at once has the same result as one after the other", () => {
  const rows = Array.from({ length: 10 }, (_, row) => row);
  for (let gone = 1; gone < 2 ** 8; gone++) {
    const pieces = rows
      .filter((row) => (gone >> row) & 1)
      .map((start): Shift => ({ axis: "row", start, delta: -1 }))
      .reverse();
    for (const each of [pieces, pieces.toReversed().map(invertShift)]) {
      const joined = joinShifts(each);
      expect([joined.length, joined.flatMap(splitShift)]).toEqual([1, each]);
      for (const first of rows) {
        expect(indexAfter(joined, "row", first)).toBe(indexAfter(each, "row", first));
        for (const last of rows.slice(first)) {
          const after = (shifts: readonly Shift[]) =>
            shifts.reduce<Interval | undefined>(
              (interval, shift) => interval && shiftInterval(interval, shift),
              [first, last],
            );
          expect(after(joined)).toEqual(after(each));
        }
      }
    }
  }
});
