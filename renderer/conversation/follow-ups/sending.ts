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
 * False when it was surely not taken, and the reason has been shown. One in doubt is kept until that is cleared up. The
 * waiting message of `queueEntryId` leaves the queue if it is taken.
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

/** Brings the follow-up's message in the thread up to date. */
export async function queryFollowUpReceipt(id: string, invocationId: string, clientMessageId: string): Promise<void> {
  const params = { id, invocationId, clientMessageId };
  upsertSteeringMessage(id, await callBackend("getFollowUp", { params }, { timeoutMs: QUERY_TIMEOUT_MS }));
}

/** Finds out whether one in doubt has arrived. */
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
