/**
 * A filter is applied when somebody asks for it. Until then it hides the same records, whatever their cells hold by now.
 * The grid would also apply it when its columns move, and when a step is undone: records that were changed since would
 * vanish from the sheet and from its totals.
 */
import { type IMutationInfo, IUniverInstanceService } from "@univerjs/core";
import { getSheetCommandTarget } from "@univerjs/sheets";
import {
  ClearSheetsFilterCriteriaCommand,
  ReCalcSheetsFilterCommand,
  ReCalcSheetsFilterMutation,
  RemoveSheetFilterCommand,
  SetSheetsFilterCriteriaCommand,
  SetSheetsFilterCriteriaMutation,
  SheetsFilterService,
} from "@univerjs/sheets-filter";
import { type Disposer, type GridRuntime, historyOf, inReverse, runMutation, wrapMethod } from "../../grid/index.ts";
import { type FilterChanges, filterControllerOf, type HiddenRecords, hideRecords } from "./filter-controller.ts";

/** The methods that adjust a filter when its sheet changes. */
const FOLLOWING = [
  "_handleInsertRowCommand",
  "_handleRemoveRowCommand",
  "_handleMoveRowsCommand",
  "handleInsertColCommand",
  "handleRemoveColCommand",
  "handleMoveColsCommand",
  "_handleMoveRangeCommand",
  "_handleRemoveSheetCommand",
] as const;
type Following = (change: never, unitId: string, subUnitId: string) => FilterChanges;

const withoutApplying = (mutations: readonly IMutationInfo[]): IMutationInfo[] =>
  mutations.map((mutation) =>
    mutation.id === SetSheetsFilterCriteriaMutation.id
      ? { ...mutation, params: { ...mutation.params, reCalc: false } }
      : mutation,
  );

/** Whether a column goes with its criteria. The records that only these had hidden come back then. */
function losesCriteria(mutations: readonly IMutationInfo[]): boolean {
  const set = mutations.filter(({ id }) => id === SetSheetsFilterCriteriaMutation.id);
  const taken = set.filter(({ params }) => Reflect.get(Object(params), "criteria") === null);
  return taken.length > set.length - taken.length;
}

export function applyFiltersWhenAsked(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const filters = injector.get(SheetsFilterService);
  const controller = filterControllerOf(runtime);
  const hiddenOn = (unitId: string, subUnitId: string) => filters.getFilterModel(unitId, subUnitId)?.filteredOutRows;

  const keepRecords =
    (own: Following): Following =>
    (change, unitId, subUnitId) => {
      const hidden = hiddenOn(unitId, subUnitId);
      const { redos, undos } = own(change, unitId, subUnitId);
      if (!hidden || undos.length === 0) return { redos, undos };
      return {
        redos: losesCriteria(redos) ? redos : withoutApplying(redos),
        undos: [...withoutApplying(undos), hideRecords({ unitId, subUnitId }, hidden)],
      };
    };

  return inReverse([
    wrapMethod(ReCalcSheetsFilterMutation, "handler", (own) => (accessor, params) => {
      const { unitId, subUnitId, hidden } = params as Partial<HiddenRecords> & typeof params;
      const filter = hidden && filters.getFilterModel(unitId, subUnitId);
      if (!filter) return own(accessor, params);
      filter.filteredOutRows = hidden;
      return true;
    }),
    ...FOLLOWING.map((name) => wrapMethod(controller as Record<typeof name, Following>, name, keepRecords)),
    wrapMethod(controller, "_handleCopySheetCommand", (own) => (unitId, subUnitId, copyId) => {
      const hidden = hiddenOn(unitId, subUnitId);
      const changes = own(unitId, subUnitId, copyId);
      if (!hidden) return changes;
      return {
        ...changes,
        redos: [...withoutApplying(changes.redos), hideRecords({ unitId, subUnitId: copyId }, hidden)],
      };
    }),
    // The grid can't undo this command. A later undo of an earlier step would bring back what was in sight at that time.
    wrapMethod(ReCalcSheetsFilterCommand, "handler", () => (accessor, params) => {
      const target = getSheetCommandTarget(accessor.get(IUniverInstanceService), params as object);
      const hidden = target && hiddenOn(target.unitId, target.subUnitId);
      if (!hidden) return false;
      const { unitId, subUnitId } = target;
      const applying = { id: ReCalcSheetsFilterMutation.id, params: { unitId, subUnitId } };
      runMutation(runtime, applying);
      const undoMutations = [hideRecords(target, hidden)];
      historyOf(runtime).pushUndoRedo({ unitID: unitId, undoMutations, redoMutations: [applying] });
      return true;
    }),
    ...[SetSheetsFilterCriteriaCommand, ClearSheetsFilterCriteriaCommand, RemoveSheetFilterCommand].map((command) =>
      wrapMethod(command, "handler", (own) => (accessor, params) => {
        const target = getSheetCommandTarget(accessor.get(IUniverInstanceService), params as object);
        const hidden = target && hiddenOn(target.unitId, target.subUnitId);
        if (!hidden) return own(accessor, params as never);
        const leave = historyOf(runtime).extendEachStep((step) => {
          step.undoMutations.push(hideRecords(target, hidden));
        });
        try {
          return own(accessor, params as never);
        } finally {
          leave();
        }
      }),
    ),
  ]);
}
