/** The request and the result of a transaction. */
import type { SlideModel } from "../../file/index.ts";
import type { OpOutcome, OpRecord } from "../op.ts";

export type TxnIsolation = "atomic" | "per_op";

export interface TxnRequest {
  /** The op records, which are unchecked. They are never changed. */
  readonly ops: readonly unknown[];
  /** The caller's parsed masters and layouts by path. Ops that address one change its record. */
  readonly parts?: Map<string, SlideModel>;
  /** Whether all ops fail if one does. The default is "atomic". */
  readonly isolation?: TxnIsolation | null;
  /** Whether the ops are only planned, without changing anything. */
  readonly dryRun?: boolean;
  /**
   * Whether the deck is a temporary copy, which the caller only uses if an op was applied. After a failure, it needn't
   * be restored.
   */
  readonly detached?: boolean;
}

export interface AppliedRecord extends OpOutcome {
  /** The op that was run, with normalised colours and resolved references. */
  op: OpRecord;
  /** The op's `clientRef`, and the durable id of its element. */
  reference?: { name: string; id: string };
  /** The durable id of the target slide before the op was run. */
  slideId?: string;
}

export interface FailureRecord {
  /** The op's position in the request. */
  index: number;
  /** The op, possibly shortened. */
  op: unknown;
  error: string;
}

export interface TxnResult {
  /** Whether the ops were applied: all of them in an atomic transaction, or else at least one. */
  applied: boolean;
  records?: AppliedRecord[];
  /** The failures in the order of the ops. */
  failures?: FailureRecord[];
  /** The plan of a dry run: a line for each op that would apply. */
  plan?: string[];
  dryRun?: true;
}
