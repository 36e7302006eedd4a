/** What came of a batch, told in terms of the ops that the agent sent. */
import { compact } from "../../../shared/index.ts";
import { failureReceiptOp, type OpRecord } from "../../ops/index.ts";
import type { Written } from "../adapter/writes.ts";

/**
 * The engine echoes a failed op with its lengths in EMU, which the agent would be refused for sending back. `ownFrom` is
 * the place in the batch from which on the ops are the agent's.
 */
export function asSent({ mutation, snapshot }: Written, sent: readonly OpRecord[], ownFrom = 0): Written {
  const { failures, records } = mutation.transaction;
  const recounted = (text: string) =>
    text.replace(/\bops\[(\d+)\]/g, (_, place) => `ops[${Math.max(0, Number(place) - ownFrom)}]`);
  const transaction = compact({
    ...mutation.transaction,
    failures: failures?.map(({ index, op, error }) => {
      const place = Math.max(0, index - ownFrom);
      // Several failures only echo what identifies their ops.
      return { index: place, op: failures.length > 1 ? op : failureReceiptOp(sent[place]), error: recounted(error) };
    }),
    records: records?.map((record) => compact({ ...record, notice: record.notice && recounted(record.notice) })),
  });
  return { mutation: { ...mutation, transaction }, snapshot };
}
