import { toast } from "../../ui-kit/index.ts";
import { BackendError, callBackend } from "../backend-access/index.ts";
import { inView, isRefusal, upsertSteeringMessage } from "../chat/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { type PendingFollowUp, type Said, setPendingFollowUp, usePendingFollowUps } from "./pending.ts";
import { isUnderWay, runningInvocationId } from "./situation.ts";
import { t } from "./texts.ts";

const SEND_TIMEOUT_MS = 20_000;
const QUERY_TIMEOUT_MS = 10_000;

/**
 * Sends a follow-up. Returns false if it was certainly not accepted; the person has then been told why. If that is
 * unknown, the follow-up is kept until it is settled. `queueEntryId` names the waiting message that it comes from,
 * which leaves the queue if the follow-up is accepted.
 */
export async function sendFollowUp(id: string, said: Said, queueEntryId?: string): Promise<boolean> {
  const invocationId = runningInvocationId(id);
  const isBusy = isUnderWay(usePendingFollowUps.getState()[id]);
  if (!invocationId || isBusy) {
    toast(isBusy ? t.busy() : t.noTask(), { tone: "warning" });
    return false;
  }
  const body = { clientMessageId: crypto.randomUUID(), ...said, queueEntryId };
  setPendingFollowUp(id, { ...body, invocationId, status: "sending" });
  try {
    const input = { params: { id, invocationId }, body: { ...body, inView: await inView(id) } };
    upsertSteeringMessage(id, await callBackend("sendFollowUp", input, { timeoutMs: SEND_TIMEOUT_MS }));
    setPendingFollowUp(id, undefined);
    return true;
  } catch (error) {
    const isRefused = isRefusal(error);
    setPendingFollowUp(id, isRefused ? undefined : { ...body, invocationId, status: "unknown" });
    if (isRefused) reportErrorToast(error, { fallbackTitle: t.notSent() });
    return !isRefused;
  }
}

/** Updates the follow-up's message in the thread with its present status. */
export async function queryFollowUpReceipt(id: string, invocationId: string, clientMessageId: string): Promise<void> {
  const params = { id, invocationId, clientMessageId };
  upsertSteeringMessage(id, await callBackend("getFollowUp", { params }, { timeoutMs: QUERY_TIMEOUT_MS }));
}

/** Asks the backend whether a follow-up in doubt has arrived. */
export async function settlePendingFollowUp(threadId: string): Promise<void> {
  const pending = usePendingFollowUps.getState()[threadId];
  if (pending?.status !== "unknown") return;
  setPendingFollowUp(threadId, { ...pending, status: "querying" });
  const settled = await queryFollowUpReceipt(threadId, pending.invocationId, pending.clientMessageId).then(
    () => undefined,
    (error): PendingFollowUp =>
      error instanceof BackendError && error.status === 404 ? { ...pending, status: "not_applied" } : pending,
  );
  setPendingFollowUp(threadId, settled);
}
