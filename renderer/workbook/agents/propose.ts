/** Checks a plan, shows its preview, and carries it out. */
import type { IUndoRedoItem } from "@univerjs/core";
import { errorMessage } from "../../../shared/index.ts";
import { tablesOf } from "../formulas/index.ts";
import { describeGrownWithPlan } from "../grid-extensions/index.ts";
import {
  buildPlanPreview,
  type CellPlace,
  type CreatedObject,
  checkPlan,
  MOVES_CELLS,
  noRecords,
  type PlanPreview,
  type PlanTarget,
  placesAfter,
  sheetIdOf,
  sheetsDuring,
  summarisePlanPreview,
  type WorkbookPlan,
  withSheetIds,
} from "../plans/index.ts";
import { areaCells, settleFormulas } from "../reading/index.ts";
import { pruneDefaultSheet } from "../untitled/index.ts";
import { type LazyWorkbook, runWorkbookTask, type WorkbookTask } from "../view/index.ts";
import { applyToFile } from "./applying/apply-to-file.ts";
import { unusedDefaultSheet } from "./applying/default-sheet.ts";
import { leftOutWarnings } from "./applying/left-out.ts";
import { watchReferences } from "./applying/lost-references.ts";
import { namelessColumns } from "./applying/nameless-columns.ts";
import { partlySortedRecords } from "./applying/partly-sorted-records.ts";
import { watchWrittenAddresses } from "./applying/written-addresses.ts";
import { wrongSumWarnings } from "./applying/wrong-sums.ts";
import type { AgentChange } from "./beside-typing.ts";
import {
  listSheets,
  NO_WORKBOOK,
  openedFile,
  readShownCells,
  restoreSight,
  sheetDimensions,
  shownWorkbook,
  type WorkbookAccess,
} from "./reading/access.ts";
import type { ProposedOperations } from "./tool-host.ts";

export interface PlanSurface extends WorkbookAccess {
  /** Called after the journal has changed. */
  publishEdits(): void;
  /** Called after charts, shapes or pictures have changed. */
  refreshVisuals(): void;
  /** Prepares for a change while the person is editing a cell. See `followTyping`. */
  besideTyping(change: AgentChange): Promise<(() => void) | undefined>;
  /** Whether nobody is working in the grid. The person may be watching the agent from the conversation. */
  isWatched(): boolean;
  /** Shows the page's own workbook in the grid again, after a plan has changed it. */
  showEngineWorkbook(): void;
}

type PlanResult =
  | {
      readonly ok: true;
      readonly changes: string;
      readonly created: readonly CreatedObject[];
      /** Problems that the agent should look into, although its plan was carried out. */
      readonly warnings: readonly string[];
      /** The undo step of the plan. */
      readonly step?: IUndoRedoItem | undefined;
    }
  | { readonly ok: false; readonly message: string; readonly isPartial: boolean };

const STALE = "Xlsx apply became stale.";

function targetOf(surface: PlanSurface, { state, workbook, runtime, isCurrent }: WorkbookTask): PlanTarget {
  if (!state || !workbook) throw new Error(NO_WORKBOOK);
  return {
    runtime,
    workbook,
    state,
    ...noRecords(),
    readCells: (sheetId, area) => readShownCells(surface, sheetId, area),
    async load(sheetId, area) {
      const sheet = workbook.getSheetBySheetId(sheetId);
      if (!sheet) throw new Error(`Unknown sheet: ${sheetId}`);
      if (!(await surface.loadRange(sheet, area)))
        throw new Error("The cells could not be read from the file — work on a smaller range.");
    },
    async settle() {
      await settleFormulas(runtime, state);
    },
    assertCurrent() {
      if (!isCurrent()) throw new Error(STALE);
    },
    publishEdits: surface.publishEdits,
    refreshVisuals: surface.refreshVisuals,
  };
}

async function previewPlan(surface: PlanSurface, plan: WorkbookPlan): Promise<PlanPreview> {
  const present = (listSheets(surface)?.sheets ?? []).map(({ id, name }) => ({
    id,
    name,
    ...sheetDimensions(surface, id),
  }));
  const sheets = sheetsDuring(present, plan.operations, (name) => ({ id: name, name, rows: 0, columns: 0 }));
  const operations = plan.operations.map((op) => withSheetIds(op, sheets));
  const readCell = await checkPlan(operations, {
    sheets,
    state: openedFile(surface),
    readCells: async (sheetId, area) =>
      present.some(({ id }) => id === sheetId) ? readShownCells(surface, sheetId, area) : areaCells([]),
    mergesOn: (sheetId) => shownWorkbook(surface)?.getSheetBySheetId(sheetId)?.getSheet().getMergeData() ?? [],
  });
  const nameOf = (sheetId: string) => sheets.find(({ id }) => id === sheetId)?.name ?? sheetId;
  return buildPlanPreview({ ...plan, operations }, readCell, nameOf);
}

/** Shows the sheet on which the plan ended. Returns its name when that is another one than before. */
function showChangedSheet(surface: PlanSurface, { workbook }: PlanTarget, operations: WorkbookPlan["operations"]) {
  const last = operations.findLast((op) => "sheetId" in op || op.op === "add_sheet");
  const named = last && ("sheetId" in last ? last.sheetId : "name" in last ? last.name : undefined);
  const sheet = workbook.getSheets().findLast((one) => [one.getSheetId(), one.getSheetName()].includes(`${named}`));
  const isShown = !sheet || sheet.getSheetId() === workbook.getActiveSheet().getSheetId();
  if (isShown || sheet.isSheetHidden() || !surface.isWatched()) return undefined;
  workbook.setActiveSheet(sheet);
  return sheet.getSheetName();
}

function agentChangeOf(surface: PlanSurface, state: LazyWorkbook, operations: WorkbookPlan["operations"]): AgentChange {
  const { sheets = [] } = listSheets(surface) ?? {};
  const surroundings = { sheets, tables: tablesOf(state) };
  const hides = ({ sheetId }: CellPlace) =>
    operations.some((op) => op.op === "set_sheet_hidden" && op.hidden && sheetIdOf(sheets, op.sheetId) === sheetId);
  return {
    takes: (cell) => placesAfter(operations, [cell], surroundings)[0] === undefined || hides(cell),
    movesCells: operations.some(({ op }) => MOVES_CELLS.test(op)),
  };
}

type Refusal = (operations: WorkbookPlan["operations"]) => Promise<string | undefined>;

interface CheckedPlan {
  readonly operations: WorkbookPlan["operations"];
  readonly changes: string;
  readonly refusal: Refusal | undefined;
}

async function carryOutInFile(
  surface: PlanSurface,
  task: WorkbookTask,
  { operations, changes, refusal }: CheckedPlan,
): Promise<PlanResult> {
  const assertCurrent = () => {
    if (!task.isCurrent()) throw new Error(STALE);
  };
  assertCurrent();
  const target = targetOf(surface, task);
  const addressesAfter = await watchWrittenAddresses(target, operations);
  const reason = await refusal?.(operations);
  assertCurrent();
  if (reason !== undefined) return { ok: false, message: reason, isPartial: false };
  // If the person is working in the grid, the visible sheet doesn't change.
  const unused = surface.isWatched() ? unusedDefaultSheet(target.state, operations) : undefined;
  const removal = unused === undefined ? [] : [{ op: "delete_sheet", sheetId: unused } as const];
  const warningsAfter = watchReferences(target, operations);
  const { failure, step } = await applyToFile(target, [...operations, ...removal]);
  const shown = failure ? undefined : showChangedSheet(surface, target, operations);
  await restoreSight(surface);
  if (failure) return { ok: false, ...failure };
  const told = [
    // Later requests without a sheet refer to the active one.
    shown !== undefined && `The active sheet is now "${shown}".`,
    unused !== undefined && "The workbook's empty first sheet is gone.",
    changes,
    ...target.findings,
    ...describeGrownWithPlan(target.workbook, target.state),
  ];
  return {
    ok: true,
    changes: told.filter(Boolean).join("\n"),
    created: target.created,
    warnings: [
      ...warningsAfter(),
      ...(await addressesAfter()),
      ...leftOutWarnings(target),
      ...wrongSumWarnings(target),
      ...partlySortedRecords(target),
      ...(await namelessColumns(target, operations)),
    ],
    step,
  };
}

export async function carryOutPlan(
  surface: PlanSurface,
  { operations, summary }: Pick<ProposedOperations, "operations" | "summary">,
  revision: number,
  refusal?: Refusal,
): Promise<PlanResult> {
  const refused = (error: unknown): PlanResult => ({ ok: false, message: errorMessage(error), isPartial: false });
  try {
    return await runWorkbookTask(surface.view, async (task) => {
      const transactionId = `agent-${crypto.randomUUID()}`;
      const plan: WorkbookPlan = { dslVersion: 1, transactionId, baseRevision: revision, summary, operations };
      const preview = await previewPlan(surface, plan);
      if (!task.isCurrent()) throw new Error(STALE);
      const changes = summarisePlanPreview(preview);
      if (!task.state) {
        const before = new Set(surface.engine.getSnapshot().sheets.map(({ id }) => id));
        const transaction = surface.engine.plan(plan);
        surface.engine.apply(transaction);
        pruneDefaultSheet(surface.engine, preview);
        surface.showEngineWorkbook();
        const created = surface.engine
          .getSnapshot()
          .sheets.filter(({ id }) => !before.has(id))
          .map(({ id, name }): CreatedObject => ({ op: "add_sheet", id, name }));
        return { ok: true, changes: [changes, ...transaction.findings].join("\n"), created, warnings: [] };
      }
      const resumeTyping = await surface.besideTyping(agentChangeOf(surface, task.state, operations));
      try {
        return await carryOutInFile(surface, task, { operations, changes, refusal });
      } finally {
        resumeTyping?.();
      }
    });
  } catch (error) {
    return refused(error);
  }
}
