/**
 * Records changes of filters, rules, notes and names. The journal only marks them as changed, and a save reads them
 * from the grid.
 */
import {
  AddDataValidationMutation,
  RemoveDataValidationMutation,
  UpdateDataValidationMutation,
} from "@univerjs/data-validation";
import { RemoveDefinedNameMutation, SetDefinedNameMutation } from "@univerjs/engine-formula";
import {
  AddConditionalRuleMutation,
  DeleteConditionalRuleMutation,
  MoveConditionalRuleMutation,
  SetConditionalRuleMutation,
} from "@univerjs/sheets-conditional-formatting";
import {
  ReCalcSheetsFilterMutation,
  RemoveSheetsFilterMutation,
  SetSheetsFilterCriteriaMutation,
  SetSheetsFilterRangeMutation,
} from "@univerjs/sheets-filter";
import { RemoveNoteMutation, UpdateNoteMutation, UpdateNotePositionMutation } from "@univerjs/sheets-note";
import { isRecord } from "../../../shared/index.ts";
import type { CellArea } from "../../../shared/workbook/index.ts";
import { addTo, changedFilterColumns, changeOf, type EditJournal, joined, markFilterChange } from "../journal/index.ts";
import { followsStructure, type NamedRecorder, type Recording, recorderOf } from "./recorder.ts";

interface OnSheet {
  readonly subUnitId?: string;
  /** The sheet's id in mutations of notes, which use another name for it. */
  readonly sheetId?: string;
}

const touching =
  (dirty: "filterDirty" | "noteDirty") =>
  (mutation: { readonly id: string }): NamedRecorder =>
    recorderOf<OnSheet>(mutation, ({ subUnitId, sheetId = subUnitId }, recording) =>
      sheetId === undefined || followsStructure(recording)
        ? undefined
        : addTo(recording.state.editJournal[dirty], sheetId),
    );

interface OfRule extends OnSheet {
  readonly rule?: { readonly ranges?: readonly CellArea[] };
  readonly payload?: { readonly payload?: unknown };
}

const rangesOf = ({ rule, payload }: OfRule): readonly CellArea[] => {
  const changed = payload?.payload;
  const given = rule?.ranges ?? (Array.isArray(changed) ? changed : isRecord(changed) ? changed.ranges : undefined);
  return Array.isArray(given) ? given : [];
};

/**
 * Whether inserted rows or columns extend a rule in the grid, but not in the file. This is so right beside the cells of
 * the rule.
 */
function growsByNewLines(params: OfRule, { state, trigger }: Recording): boolean {
  if (!trigger?.includes("insert")) return false;
  const ops = state.editJournal.structuralOps.get(params.subUnitId ?? "") ?? [];
  const op = ops.findLast(({ kind }) => kind === "insert-rows" || kind === "insert-cols");
  if (!op || !("count" in op)) return false;
  const last = op.index + op.count - 1;
  return rangesOf(params).some(({ startRow, endRow, startColumn, endColumn }) => {
    const [start, end] = op.kind === "insert-rows" ? [startRow, endRow] : [startColumn, endColumn];
    // Rules for whole rows and columns don't change.
    return (end === last && start < op.index) || (start === op.index && start > 0 && end > last);
  });
}

const ruleChange =
  (dirty: "cfDirty" | "dvDirty") =>
  (mutation: { readonly id: string }): NamedRecorder =>
    recorderOf<OfRule>(mutation, (params, recording) =>
      params.subUnitId === undefined || (followsStructure(recording) && !growsByNewLines(params, recording))
        ? undefined
        : addTo(recording.state.editJournal[dirty], params.subUnitId),
    );

/**
 * Whether a filter was removed with its header. In the file, it would continue with the next row, so the removal is
 * recorded.
 */
const losesHeader = (mutation: { readonly id: string }, { trigger }: Recording): boolean =>
  mutation.id === RemoveSheetsFilterMutation.id && /remove-row/.test(trigger ?? "");

/** Marks a filter as changed, with the changed column, or as replaced completely. */
const filterChange = (mutation: { readonly id: string }): NamedRecorder =>
  recorderOf<OnSheet & { readonly col?: number }>(mutation, ({ subUnitId: sheetId, col }, recording) => {
    if (sheetId === undefined) return undefined;
    const { copied, state, trigger } = recording;
    const dirty = () => addTo(state.editJournal.filterDirty, sheetId);
    // When a save removes a column, it also removes its criteria, but the rows that these hid would stay hidden.
    if (followsStructure(recording) && !losesHeader(mutation, recording))
      return /remove-col/.test(trigger ?? "") ? dirty() : undefined;
    const changed = col ?? "whole filter";
    // A copied sheet still has the file's filter if that is unchanged on the source.
    if (copied && !changedFilterColumns(state.editJournal, copied.sheetId).has(changed)) return dirty();
    return joined([dirty(), markFilterChange(state.editJournal, sheetId, changed)]);
  });

function touchNames({ definedNames }: EditJournal) {
  const before = definedNames.dirty;
  return changeOf(
    () => {
      definedNames.dirty = true;
    },
    () => {
      definedNames.dirty = before;
    },
  );
}

export const FEATURE_RECORDERS: readonly NamedRecorder[] = [
  ...[SetSheetsFilterRangeMutation, SetSheetsFilterCriteriaMutation, RemoveSheetsFilterMutation].map(filterChange),
  touching("filterDirty")(ReCalcSheetsFilterMutation),
  ...[
    AddConditionalRuleMutation,
    DeleteConditionalRuleMutation,
    MoveConditionalRuleMutation,
    SetConditionalRuleMutation,
  ].map(ruleChange("cfDirty")),
  ...[AddDataValidationMutation, UpdateDataValidationMutation, RemoveDataValidationMutation].map(ruleChange("dvDirty")),
  // Notes move with sorted rows, which a save doesn't do by itself.
  ...[UpdateNoteMutation, RemoveNoteMutation, UpdateNotePositionMutation].map(touching("noteDirty")),
  ...[SetDefinedNameMutation, RemoveDefinedNameMutation].map((mutation) =>
    recorderOf(mutation, (_, recording) =>
      followsStructure(recording) ? undefined : touchNames(recording.state.editJournal),
    ),
  ),
];
