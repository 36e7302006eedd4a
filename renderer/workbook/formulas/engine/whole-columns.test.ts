import { CellValueType } from "@univerjs/core";
import { IFunctionService } from "@univerjs/engine-formula";
import { expect, test } from "vitest";
import { registerFunctions } from "../../../../xlsx-runtime/functions/index.ts";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";

const ORDERS: readonly (readonly (string | number)[])[] = [
  ["Order", "Product", "Region", "Amount", "Day"],
  ["A-1", "tea", "East", 0.1, 45000],
  ["A-2", "Tea", "West", 0.2, 45010],
  ["A-3", "coffee", "East", 30, 45020],
  ["7", "tea", "East", 400, 45030],
  [7, "green tea", "", "none", 45040],
  ["A*6", "", "West", 6000, 45050],
];

/** Formulas over the orders, with their results before and after the orders are changed. */
const FORMULAS: readonly (readonly [formula: string, before: unknown, after: unknown])[] = [
  ['=SUMIFS(D:D,B:B,"tea",C:C,"East")', 400.1, 400],
  ['=SUMIFS($D$2:$D$900,B2:B900,"<>tea")', 6030, 6031],
  ['=SUMIF(B:B,"*tea",D:D)', 400.3, 401.2],
  ['=SUMIFS(D:D,E:E,">="&E3,E:E,"<45030")', 30.2, 30.2],
  ["=COUNTIF(A:A,7)", 2, 1],
  ['=COUNTIFS(B:B,"",C:C,"<>")', 1, 1],
  ['=COUNTIF(C:C,"")', 1_048_576 - 6, 1_048_576 - 6],
  ['=SUM(COUNTIF(C:C,{"East","West"}))', 5, 5],
  ['=AVERAGEIFS(D:D,C:C,"west")', 3000.1, 3000.1],
  ['=MAXIFS(E:E,C:C,"East")', 45030, 45030],
  ['=MINIFS(E:E,C:C,"North")', 0, 0],
  ['=VLOOKUP("a-3",A:D,4,FALSE)', 30, 30],
  ["=VLOOKUP(7,A:E,5,0)", 45040, "#N/A"],
  ['=VLOOKUP("A~*6",A:D,4,)', 6000, 6000],
  ["=VLOOKUP(45025,E:E,1)", 45020, 45020],
  ['=INDEX(B:B,MATCH("A-3",A:A,0))', "coffee", "coffee"],
  ["=MATCH(45055,E2:E900,1)", 6, 6],
  ['=XLOOKUP("A-9",A:A,D:D,"?")', "?", 1],
  ["=SUM(D:D)", 6430.3, 6431.2],
  ["=COUNT(D:D,1)", 6, 6],
  ["=COUNTA(B:B)", 6, 7],
  ["=COUNTBLANK(C:C)", 1_048_576 - 6, 1_048_576 - 6],
  ["=ROWS(A:A)", 1_048_576, 1_048_576],
  ["=MAX(E:E,1)", 45050, 45060],
  ["=AVERAGE(E2:E4)", 45010, 45010],
  ['=SUMPRODUCT((B1:B900="tea")*1)', 3, 3],
];

test("formulas over whole columns are correct, also after their cells have changed", async () => {
  const { univer, api } = createHeadlessGrid();
  const workbook = api.createWorkbook({
    id: "book",
    sheetOrder: ["orders", "results"],
    sheets: {
      orders: { id: "orders", name: "Orders", rowCount: 2000 },
      results: { id: "results", name: "Results" },
    },
  });
  registerFunctions(univer.__getInjector().get(IFunctionService), () => false);
  const [orders, results] = workbook.getSheets();
  if (!orders || !results) throw new Error("The sheets are missing.");
  const calculated = () => new Promise<void>((resolve) => void api.getFormula().calculationEnd(() => resolve()));
  const shown = () =>
    results
      .getRange(0, 0, FORMULAS.length, 1)
      .getValues()
      .map(([value]) => value);

  orders
    .getRange(0, 0, ORDERS.length, 5)
    .setValues(
      ORDERS.map((row) =>
        row.map((v) => ({ v, t: typeof v === "string" ? CellValueType.STRING : CellValueType.NUMBER })),
      ),
    );
  const first = calculated();
  const own = (formula: string) =>
    formula.replace(/(?<![\w"$])(\$?[A-E]\$?\d*(?::\$?[A-E]\$?\d*)?)(?![\w"(-])/g, "Orders!$1");
  results.getRange(0, 0, FORMULAS.length, 1).setValues(FORMULAS.map(([formula]) => [{ f: own(formula) }]));
  await first;
  await expect.poll(shown).toEqual(FORMULAS.map(([, before]) => before));

  const second = calculated();
  orders.getRange("A6").setValue("seven");
  orders.getRange("D2").setValue("free");
  orders.getRange("A8:E8").setValues([["A-9", "milk tea", "", 1, 45060]]);
  await second;
  await expect.poll(shown).toEqual(FORMULAS.map(([, , after]) => after));
  univer.dispose();
});
