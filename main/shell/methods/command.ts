import { type BridgeResult, ok } from "../../../shared/desktop/index.ts";

/** The handler of a method that answers nothing, once its work is done. */
export function command<Payload>(
  work: (payload: Payload) => unknown,
): (payload: Payload) => Promise<BridgeResult<void>> {
  return async (payload) => {
    await work(payload);
    return ok();
  };
}
