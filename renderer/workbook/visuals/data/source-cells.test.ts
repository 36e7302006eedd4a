import { IDefinedNamesService } from "@univerjs/engine-formula";
import { expect, test } from "vitest";
import { areaAddress } from "../../../../shared/workbook/index.ts";
import { createGrid } from "../../formulas/testing/file-in-grid.ts";
import { locateSource } from "./source-cells.ts";

test.each([
  ["'Data'!$B$2:$B$4", "B2:B4"],
  ["Data!Sales", "C2:C5"],
  ["[0]!sales", "C2:C5"],
  // It would lead to the first cell alone.
  ["[0]!Growing", undefined],
  ["Data!Unknown", undefined],
])("a chart on %s is drawn from %s", (reference, expected) => {
  const runtime = createGrid();
  const sheets = { s: { id: "s", name: "Data" } };
  const unitId = runtime.api.createWorkbook({ id: "book", sheetOrder: ["s"], sheets }).getId();
  const names = runtime.univer.__getInjector().get(IDefinedNamesService);
  names.registerDefinedName(unitId, { id: "1", name: "Sales", formulaOrRefString: "Data!$C$2:$C$5" });
  names.registerDefinedName(unitId, { id: "2", name: "Growing", formulaOrRefString: "=OFFSET(Data!$A$1,0,0,3,1)" });
  const found = locateSource(
    { gridRef: { current: runtime }, lazyWorkbookRef: { current: undefined } },
    reference,
    false,
  );
  expect(found && areaAddress(found.area)).toBe(expected);
  runtime.univer.dispose();
});
