/** Runs code in a target and returns its result. */
import type { Protocol } from "devtools-protocol";
import { DesktopError } from "../base/errors.ts";
import type { Channel } from "./connection.ts";

/**
 * Evaluates an expression, waits for it if it is a promise, and returns the result as JSON. The caller has to know its
 * type.
 */
export async function evaluate<Value = unknown>(
  channel: Channel,
  expression: string,
  options: { readonly userGesture?: boolean } = {},
): Promise<Value> {
  const request = { expression, returnByValue: true, awaitPromise: true, ...options };
  return resultOf(await channel.send("Runtime.evaluate", request)).value;
}

export function resultOf({ result, exceptionDetails }: Protocol.Runtime.EvaluateResponse) {
  if (!exceptionDetails) return result;
  throw new DesktopError("DESKTOP_SCRIPT_FAILED", exceptionDetails.exception?.description ?? exceptionDetails.text);
}

export function objectIdOf(answer: Protocol.Runtime.EvaluateResponse): string {
  const { objectId } = resultOf(answer);
  if (objectId === undefined) throw new DesktopError("DESKTOP_SCRIPT_FAILED", "The page gave no object");
  return objectId;
}
