/** The methods for transactions, undo and redo. */

import { args, emptyArgs, flag, nonNegativeInteger } from "../../records/index.ts";
import { renderSlidesNullable as slides } from "../results.ts";
import { canonicalTxnRequest, canonicalTxnResult } from "../transaction.ts";
import { method } from "./entry.ts";

const snapshotId = nonNegativeInteger;

export const HISTORY = {
  applyTxn: method(args(canonicalTxnRequest), canonicalTxnResult, "mutation", "notInBatch"),
  undo: method(emptyArgs, slides, "mutation", "notInBatch"),
  redo: method(emptyArgs, slides, "mutation", "notInBatch"),
  /** Begins a batch, whose edits become one step of the history. */
  beginHistoryBatch: method(emptyArgs, flag, "mutation"),
  /** Ends a batch. Null if it has changed nothing. */
  endHistoryBatch: method(emptyArgs, snapshotId.nullable(), "mutation"),
  aiSnapshotRestore: method(args(snapshotId), slides, "mutation", "notInBatch"),
};
