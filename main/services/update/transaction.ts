/** Runs one update as a state machine, in which every failure leaves a record. */
import { runUnobserved } from "../../../shared/index.ts";

type State = "idle" | "armed" | "committed" | "aborted";
type Action = "begin" | "commit" | "abort";

export interface UpdateFailure {
  readonly code: string;
  readonly message: string;
}

interface UpdateTransactionRecord extends UpdateFailure {
  /** The reason for a failure. Absent if the transaction never began. */
  readonly reason?: string;
  readonly state: "aborted";
  readonly ts: string;
}

export interface UpdateTransaction {
  readonly state: State;
  begin(start: { readonly reason: string }): UpdateTransaction;
  commit(): UpdateTransaction;
  abort(failure: UpdateFailure): UpdateTransaction;
}

const TRANSITIONS = {
  begin: { from: "idle", to: "armed" },
  commit: { from: "armed", to: "committed" },
  abort: { from: "armed", to: "aborted" },
} as const;

class UpdateTransactionStateError extends Error {
  override readonly name = "UpdateTransactionStateError";

  constructor(
    readonly action: Action,
    readonly from: State,
  ) {
    super(`Cannot ${action}: invalid state '${from}' (expected '${TRANSITIONS[action].from}')`);
  }
}

export function createUpdateTransaction({
  onRecord,
}: {
  readonly onRecord?: (record: UpdateTransactionRecord) => void;
} = {}): UpdateTransaction {
  let state: State = "idle";
  let begun: { readonly reason: string } | undefined;
  const move = (action: Action) => {
    if (state !== TRANSITIONS[action].from) throw new UpdateTransactionStateError(action, state);
    state = TRANSITIONS[action].to;
  };
  const transaction: UpdateTransaction = {
    get state() {
      return state;
    },
    begin({ reason }) {
      move("begin");
      begun = { reason };
      return transaction;
    },
    commit() {
      move("commit");
      return transaction;
    },
    abort({ code, message }) {
      const record = () => onRecord?.({ code, message, ...begun, state: "aborted", ts: new Date().toISOString() });
      // An abort in the wrong state has no effect, but is recorded.
      if (state !== "armed") runUnobserved(record);
      move("abort");
      record();
      return transaction;
    },
  };
  return transaction;
}
