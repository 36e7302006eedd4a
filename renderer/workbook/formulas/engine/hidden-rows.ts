import { IUniverInstanceService, UniverInstanceType, type Workbook } from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import { countUsedRows } from "../../../../xlsx-runtime/functions/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";

/** Before each calculation the engine asks of every row whether it is hidden. Below the last cell that changes nothing. */
export function installHiddenRows({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const units = injector.get(IUniverInstanceService);
  return wrapMethod(injector.get(FormulaDataModel), "getHiddenRowsFiltered", (own) => () => {
    const sheets = units
      .getAllUnitsForType<Workbook>(UniverInstanceType.UNIVER_SHEET)
      .flatMap((one) => one.getSheets());
    const restore = sheets.map((sheet) => {
      const rows = countUsedRows(sheet.getCellMatrix(), sheet.getRowCount());
      return wrapMethod(sheet, "getRowCount", () => () => rows);
    });
    try {
      return own();
    } finally {
      inReverse(restore)();
    }
  });
}
