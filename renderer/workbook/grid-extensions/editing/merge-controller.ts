import type { IMutationInfo, IRange } from "@univerjs/core";
import {
  type IAddWorksheetMergeMutationParams,
  type IMoveRangeCommandParams,
  MergeCellController,
} from "@univerjs/sheets";
import type { GridRuntime, RowsChange } from "../../grid/index.ts";

export type MergeMutation = IMutationInfo<IAddWorksheetMergeMutationParams>;

/**
 * The changes of merged cells along with another change. `preRedos` run before that change, and `preUndos` before its
 * undo.
 */
export interface Following<Mutation extends IMutationInfo = IMutationInfo> {
  readonly preRedos?: Mutation[];
  readonly preUndos?: Mutation[];
  readonly redos: Mutation[];
  readonly undos: Mutation[];
}

export type Follow<Change, Mutation extends IMutationInfo = IMutationInfo> = (
  change: Change,
  unitId: string,
  sheetId: string,
) => Following<Mutation>;

export type FollowDeletion = Follow<{ readonly range: IRange }, MergeMutation>;

interface MergeController {
  _handleInsertRowCommand: Follow<RowsChange>;
  _handleInsertColCommand: Follow<object>;
  _handleRemoveRowCommand: Follow<RowsChange>;
  _handleDeleteRangeMoveUpCommand: FollowDeletion;
  _handleDeleteRangeMoveLeftCommand: FollowDeletion;
  _handleMoveRangeCommand: Follow<IMoveRangeCommandParams>;
}

/** The grid's controller of merged cells, with its private methods. */
export const mergeControllerOf = ({ univer }: GridRuntime) =>
  univer.__getInjector().get(MergeCellController) as unknown as MergeController;
