import { type OpRecord, targetOf } from "./op.ts";

/** An error whose message is all that the sender learns, so it says what was wrong and what to send instead. */
export class GuidedError extends Error {
  override name = "GuidedError";
}

/** The error `op "NAME" needs WHAT.` for a missing or invalid field. */
export function needs(op: OpRecord, what: string): GuidedError {
  return new GuidedError(`op "${op.op}" needs ${what}.`);
}

/** The error `op "NAME": WHY.` for a valid request that can't be carried out. */
export function refusal(op: OpRecord, why: string): GuidedError {
  return new GuidedError(`op "${op.op}": ${why}.`);
}

/** Names the op's element by the id with which it was sent, since the sender may know no other. */
export function elementSent(op: OpRecord): string {
  return `element "${targetOf(op).el}"`;
}
