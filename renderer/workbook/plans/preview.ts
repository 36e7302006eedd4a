import type { WorkbookOperation, WorkbookOperationOf } from "../../../shared/workbook/index.ts";
import { cellText } from "./cell-text.ts";
import type { ReadPlannedCell } from "./check-plan.ts";
import { describeFormatChange, describeOperation } from "./labels.ts";
import { cellsWrittenBy, type WrittenCell } from "./planned-cell.ts";
import { withSheets } from "./sheet-names.ts";
import { planSortRange, sortSpecOf } from "./sorting.ts";
import type { PlanPreview, WorkbookPlan } from "./workbook-plan.ts";

type CellWrite = WorkbookOperationOf<"set_cell" | "set_formula" | "clear_cell" | "set_range" | "sort_range">;
const CELL_WRITES: ReadonlySet<string> = new Set<CellWrite["op"]>([
  "set_cell",
  "set_formula",
  "clear_cell",
  "set_range",
  "sort_range",
]);

function isCellWrite(op: WorkbookOperation): op is CellWrite {
  return CELL_WRITES.has(op.op);
}

function writtenCells(op: CellWrite, readCell: ReadPlannedCell): readonly WrittenCell[] {
  if (op.op !== "sort_range") return cellsWrittenBy(op, (address) => readCell(address, op.sheetId, op));
  return planSortRange(sortSpecOf(op), (address) => readCell(address, op.sheetId, op)).map(({ address, from }) => ({
    address,
    after: readCell(from, op.sheetId, op),
  }));
}

/** Builds the preview of a plan by comparing its changes with the present workbook. */
export function buildPlanPreview(
  plan: Pick<WorkbookPlan, "transactionId" | "baseRevision" | "operations">,
  readCell: ReadPlannedCell,
  sheetName: (sheetId: string) => string,
): PlanPreview {
  const cellChanges: PlanPreview["cellChanges"][number][] = [];
  const sheetRenames: PlanPreview["sheetRenames"][number][] = [];
  const structuralChanges: PlanPreview["structuralChanges"][number][] = [];
  const formatChanges: PlanPreview["formatChanges"][number][] = [];
  for (const op of plan.operations) {
    if (op.op === "format_range") {
      const { sheetId, range, format } = op;
      formatChanges.push({ sheetId, range, format, label: describeFormatChange(op) });
    } else if (op.op === "rename_sheet") {
      sheetRenames.push({ sheetId: op.sheetId, before: sheetName(op.sheetId), after: op.name.trim() });
    } else if (isCellWrite(op)) {
      for (const { address, after } of writtenCells(op, readCell))
        cellChanges.push({ sheetId: op.sheetId, address, before: readCell(address, op.sheetId, op), after });
    } else {
      structuralChanges.push({ op, label: describeOperation(withSheets(op, sheetName)) });
    }
  }
  const { transactionId, baseRevision } = plan;
  return { transactionId, baseRevision, cellChanges, sheetRenames, structuralChanges, formatChanges, warnings: [] };
}

const LISTED_CELLS = 20;

export function summarisePlanPreview(preview: PlanPreview): string {
  const { cellChanges, sheetRenames, structuralChanges, formatChanges } = preview;
  // If a plan writes a cell several times, only the last content counts.
  const lastWrites = new Map(cellChanges.map((change) => [`${change.sheetId} ${change.address}`, change]));
  const changes = [...lastWrites.values()].filter(({ before, after }) => cellText(before) !== cellText(after));
  const more = changes.length - LISTED_CELLS;
  const cells = changes
    .slice(0, LISTED_CELLS)
    .map(({ address, before, after }) => `${address}: ${cellText(before)} → ${cellText(after)}`)
    .join("; ");
  const parts = [
    structuralChanges.map(({ label }) => label).join("; "),
    formatChanges.map(({ label }) => label).join("; "),
    more > 0 ? `${cells}; …${more} more cells` : cells,
    sheetRenames.map(({ before, after }) => `sheet ${before} → ${after}`).join("; "),
  ];
  return parts.filter((part) => part !== "").join(" | ") || "(no changes)";
}
