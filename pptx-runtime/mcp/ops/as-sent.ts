/** Describes the result of a batch in terms of the ops that the agent sent. */
import { compact } from "../../../shared/index.ts";
import { countedAsSent, failureReceiptOp, type OpRecord } from "../../ops/index.ts";
import type { Written } from "../adapter/writes.ts";

/**
 * Describes the result with the lengths that the agent has sent. The engine reports failed ops with lengths in EMU,
 * which agents can't use. The agent's ops begin at `ownFrom` in the batch.
 */
export function asSent({ mutation, snapshot }: Written, sent: readonly OpRecord[], ownFrom = 0): Written {
  const { failures, plan, records } = mutation.transaction;
  const transaction = compact({
    ...mutation.transaction,
    failures: failures?.map(({ index, op, error }) => {
      const place = Math.max(0, index - ownFrom);
      // If several ops have failed, the result only has the fields that identify them.
      const echo = failures.length > 1 ? op : failureReceiptOp(sent[place]);
      return { index: place, op: echo, error: countedAsSent(error, ownFrom) };
    }),
    plan: plan?.map((line) => line.replace(/^\[(\d+)\]/, (_, place) => `[${Number(place) - ownFrom}]`)),
    records: records?.map((record) =>
      compact({ ...record, notice: record.notice && countedAsSent(record.notice, ownFrom) }),
    ),
  });
  return { mutation: { ...mutation, transaction }, snapshot };
}

/** Removes the results of ops that were added to the agent's own, unless only those have failed. */
export function withoutOthers(
  { mutation, snapshot }: Written,
  { length }: readonly unknown[],
  ownFrom: number,
): Written {
  const { failures, plan, records } = mutation.transaction;
  const end = ownFrom + length;
  const own = failures?.filter(({ index }) => index >= ownFrom && index < end) ?? [];
  const places = Array.from({ length: end }, (_, place) => place);
  const done = places.filter((place) => !failures?.some(({ index }) => index === place));
  const isOwn = (_: unknown, at: number) => (done[at] ?? -1) >= ownFrom;
  const transaction = compact({
    ...mutation.transaction,
    failures: own.length > 0 ? own : failures,
    plan: plan?.filter(isOwn),
    records: records?.filter(isOwn),
  });
  return { mutation: { ...mutation, transaction }, snapshot };
}
