/** How each operation is carried out on an opened file. */
import type { WorkbookOperation, WorkbookOperationName } from "../../../../shared/workbook/index.ts";
import { CHART_EXECUTORS, PICTURE_EXECUTORS, SHAPE_EXECUTORS, SPARKLINE_EXECUTORS } from "../../drawings/index.ts";
import {
  CELL_EXECUTORS,
  type Executors,
  FORMAT_EXECUTORS,
  LINE_EXECUTORS,
  type OperationsByName,
  PAGE_EXECUTORS,
  type PlanTarget,
  RULE_EXECUTORS,
  SHEET_EXECUTORS,
  TABLE_EXECUTORS,
} from "../../plans/index.ts";
import { PIVOT_EXECUTORS } from "./pivots.ts";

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
