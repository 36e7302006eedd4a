import { CodedError } from "../../shared/index.ts";
import { hasTrait } from "../contract/index.ts";
import type { Call } from "./call.ts";
import { invalidArgument, labelOf, SlidesApiRequestError } from "./errors.ts";

/** Throws if the document's state doesn't allow the call at this moment. This doesn't wait or render anything. */
export function admit({ workspace, historyBatches, accessToken, method, context }: Call, args: unknown): void {
  if (!Array.isArray(args)) throw invalidArgument(method, `${labelOf(method)} arguments must be an array`);

  const expected = context?.expectedRevision;
  if (expected !== undefined && !context?.shown && expected !== workspace.documentMetrics(accessToken).revision) {
    throw new CodedError("REVISION_CONFLICT", "The document changed before this mutation was admitted");
  }
  if (context?.flushHandle !== undefined) {
    workspace.authorizeRendererFlushInvocation(context.viewToken, context.flushHandle, method);
  }
  if (hasTrait(method, "notInBatch") && historyBatches.runId(accessToken)) {
    const message = `${labelOf(method)} is not permitted inside an active history batch`;
    throw new SlidesApiRequestError("SLIDES_API_COMPOUND_COMMAND_REJECTED", method, message);
  }
  if (hasTrait(method, "notInMaster") && workspace.hasActiveMasterEdit(accessToken)) {
    throw new CodedError("MASTER_EDIT_ACTIVE", `${labelOf(method)} is unavailable during master editing`);
  }
}
