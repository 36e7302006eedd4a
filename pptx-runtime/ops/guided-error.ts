import type { OpRecord } from "./op.ts";

/** The message is all that the sender learns, so it says what was wrong and what to send instead. */
export class GuidedError extends Error {
  override name = "GuidedError";
}

/** `op "NAME" needs WHAT.` for a field that is missing or malformed. */
export function needs(op: OpRecord, what: string): GuidedError {
  return new GuidedError(`op "${op.op}" needs ${what}.`);
}

/** `op "NAME": WHY.` for a request that is understood and can't be carried out. */
export function refusal(op: OpRecord, why: string): GuidedError {
  return new GuidedError(`op "${op.op}": ${why}.`);
}
