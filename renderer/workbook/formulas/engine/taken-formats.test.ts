import { afterEach, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openComputed } from "../../saving/testing/edit-and-compare.ts";
import { takenFormat } from "./taken-formats.ts";

afterEach(() => vi.unstubAllGlobals());

const [PLAIN, TIME, DAY, SHARE, MONEY, GROUPED] = ["General", "h:mm", "yyyy/m/d", "0%", "¥#,##0.00", "#,##0"];

test("a formula takes over the format of its source as long as its result is of the same kind", () => {
  const formulas: readonly (readonly [formula: string, formats: readonly string[], taken: string | undefined])[] = [
    ["=@-@", [TIME, TIME], TIME],
    ["=@+0.25", [TIME], TIME],
    ["=SUM(@)", [TIME], "[h]:mm"],
    ["=(@-@)*24", [TIME, TIME], undefined],
    ["=@*2", [SHARE], SHARE],
    ["=1-@", [SHARE], SHARE],
    ["=@*@", [PLAIN, SHARE], undefined],
    ["=@*3", [MONEY], MONEY],
    ["=ROUND(@*@,2)", [PLAIN, MONEY], MONEY],
    ["=@*(1-@)", [MONEY, SHARE], MONEY],
    ["=@/@", [MONEY, PLAIN], MONEY],
    ["=@*2", ["#,##0.00"], "#,##0.00"],
    ["=@/@", [PLAIN, MONEY], undefined],
    ["=@/@", [MONEY, MONEY], undefined],
    ["=(@-@)/@", [MONEY, MONEY, MONEY], undefined],
    ["=SUM(@)", [GROUPED], GROUPED],
    ["=SUBTOTAL(109,@)", [MONEY], MONEY],
    ["=SUBTOTAL(3,@)", [MONEY], undefined],
    ["=@/3", [GROUPED], undefined],
    ["=AVERAGE(@)", [GROUPED], undefined],
    ["=MAX(@)", [DAY], DAY],
    ["=@-@", [DAY, DAY], undefined],
    ["=COUNT(@)", [MONEY], undefined],
    ["=@>@", [MONEY, MONEY], undefined],
    ["=SUM(@)", ["[$-804]0.00"], "[$-804]0.00"],
    ["=@*2", ["[$-804]0.00"], undefined],
    ["=1+1", [], undefined],
  ];
  for (const [formula, formats, taken] of formulas)
    expect(takenFormat(formula, formats), `${formula} ${formats}`).toBe(taken);
});

test("a formula's time is shown as a time, and a number of hours as a number", async () => {
  const { workbook } = await openComputed(smallWorkbook([{ rows: "" }]));
  const sheet = workbook.getActiveSheet();
  const formulas = { A1: "=TIME(8,30,0)", A2: "=TIME(8,30,0)*24", A3: "=DATE(2026,3,5)+TIME(8,30,0)" };
  for (const [address, f] of Object.entries(formulas)) sheet.getRange(address).setValue({ f });
  const shown = () => Object.keys(formulas).map((address) => sheet.getRange(address).getDisplayValue());
  await expect.poll(shown).toEqual(["8:30", "8.5", "2026/3/5"]);
});
