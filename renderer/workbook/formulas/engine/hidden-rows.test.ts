import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { installFormulaEngine } from "./install.ts";

test("hiding and showing rows changes totals of visible cells, and no other formulas", async () => {
  // The file has a wrong result for B1, so a calculation of B1 would change it.
  const rows = `
    <row r="1"><c r="A1"><v>1</v></c><c r="B1"><f>A2+A3</f><v>99</v></c><c r="C1"><f>SUBTOTAL(109,A1:A3)</f><v>6</v></c></row>
    <row r="2"><c r="A2"><v>2</v></c><c r="C2"><f>C1*10</f><v>60</v></c></row>
    <row r="3"><c r="A3"><v>3</v></c></row>`;
  const { runtime, sheet } = await openLoaded(smallWorkbook([{ rows }]), installFormulaEngine);
  const shown = () => ["B1", "C1", "C2"].map((address) => sheet.getRange(address).getValue());
  sheet.hideRows(1, 1);
  await expect.poll(shown).toEqual([99, 4, 40]);
  sheet.showRows(1, 1);
  await expect.poll(shown).toEqual([99, 6, 60]);
  sheet.getRange("A2").setValue(4);
  await expect.poll(shown).toEqual([7, 8, 80]);
  runtime.univer.dispose();
});
