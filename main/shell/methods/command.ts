import { type BridgeResult, ok } from "../../../shared/desktop/index.ts";

/** Creates the handler of a method without a result. It responds once the work is done. */
export function command<Payload>(
  work: (payload: Payload) => unknown,
): (payload: Payload) => Promise<BridgeResult<void>> {
  return async (payload) => {
    await work(payload);
    return ok();
  };
}
