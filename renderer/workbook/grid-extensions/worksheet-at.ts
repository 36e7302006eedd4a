import { IUniverInstanceService, UniverInstanceType, type Workbook, type Worksheet } from "@univerjs/core";
import type { GridRuntime } from "../grid/index.ts";

export function worksheetAt({ univer }: GridRuntime, unitId: string, sheetId: string): Worksheet | undefined {
  const workbooks = univer.__getInjector().get(IUniverInstanceService);
  const workbook = workbooks.getUnit<Workbook>(unitId, UniverInstanceType.UNIVER_SHEET);
  return workbook?.getSheetBySheetId(sheetId) ?? undefined;
}
