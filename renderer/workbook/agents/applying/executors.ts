/** Carries out each kind of operation on an opened file. */
import { areaAddress, type WorkbookOperation, type WorkbookOperationName } from "../../../../shared/workbook/index.ts";
import { CHART_EXECUTORS, PICTURE_EXECUTORS, SHAPE_EXECUTORS, SPARKLINE_EXECUTORS } from "../../drawings/index.ts";
import { buildPivot, refreshSheetPivots } from "../../pivots/index.ts";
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

/** Lets an operation write into pivot tables. */
async function fillingPivots(target: PlanTarget, fill: () => Promise<void>): Promise<void> {
  const { flags } = target.state;
  flags.runsCommand = true;
  try {
    await fill();
  } finally {
    flags.runsCommand = false;
  }
}

const PIVOT_EXECUTORS = {
  add_pivot: (target, op) =>
    fillingPivots(target, async () => {
      const { location, name } = await buildPivot(target, op);
      target.created.push({ op: op.op, id: areaAddress(location), name });
    }),

  refresh_pivot: (target, { sheetId }) =>
    fillingPivots(target, async () => {
      if ((await refreshSheetPivots(target, sheetId)) === 0)
        throw new Error("This sheet has no pivot table to refresh.");
    }),
} satisfies Partial<Executors>;

const EXECUTORS: Executors = {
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
