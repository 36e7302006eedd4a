/** How each operation is carried out on an opened file. */
import type { WorkbookOperation, WorkbookOperationName } from "../../../../shared/workbook/index.ts";
import { CELL_EXECUTORS } from "./cells.ts";
import { CHART_EXECUTORS } from "./drawings/charts.ts";
import { PICTURE_EXECUTORS } from "./drawings/pictures.ts";
import { SHAPE_EXECUTORS } from "./drawings/shapes.ts";
import { SPARKLINE_EXECUTORS } from "./drawings/sparklines.ts";
import { FORMAT_EXECUTORS } from "./formats.ts";
import { LINE_EXECUTORS } from "./lines.ts";
import { PAGE_EXECUTORS } from "./page-setup.ts";
import { PIVOT_EXECUTORS } from "./pivots.ts";
import { RULE_EXECUTORS } from "./rules.ts";
import { SHEET_EXECUTORS } from "./sheets.ts";
import { TABLE_EXECUTORS } from "./tables.ts";
import type { Executors, OperationsByName, PlanTarget } from "./target.ts";

const EXECUTORS: Executors<WorkbookOperationName> = {
  ...CELL_EXECUTORS,
  ...FORMAT_EXECUTORS,
  ...LINE_EXECUTORS,
  ...SHEET_EXECUTORS,
  ...RULE_EXECUTORS,
  ...PAGE_EXECUTORS,
  ...TABLE_EXECUTORS,
  ...CHART_EXECUTORS,
  ...SHAPE_EXECUTORS,
  ...PICTURE_EXECUTORS,
  ...SPARKLINE_EXECUTORS,
  ...PIVOT_EXECUTORS,
};

function execute<Name extends WorkbookOperationName>(target: PlanTarget, name: Name, op: OperationsByName[Name]) {
  return EXECUTORS[name](target, op);
}

export async function executeOperation(target: PlanTarget, op: WorkbookOperation): Promise<void> {
  await execute(target, op.op, op);
}
