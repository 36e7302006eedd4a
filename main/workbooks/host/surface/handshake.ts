/** A page takes part once it has answered with what it was sent for this epoch. */
import { deferred, pause } from "../../../../shared/index.ts";
import { requireSupervisor, type WorkbookHost } from "../state/host.ts";
import { isRegistered, send, type XlsxHostedWorkbook } from "../state/hosted.ts";

const HANDSHAKE_MS = 60_000;
/** A page whose listeners come late misses the first. */
const RESEND_MS = 250;

/** Held back while another file is coming into the page: it sends its confirmation, and gets the handshake then. */
export function sendAgentHandshake(hosted: XlsxHostedWorkbook): void {
  const { workbookSessionId, rendererEpoch, revision, agentCapability: capability, pendingFileSessionId } = hosted;
  if (pendingFileSessionId !== undefined) return;
  send(hosted, "agentHandshake", { workbookSessionId, rendererEpoch, revision, capability });
}

export async function awaitHandshake(host: WorkbookHost, hosted: XlsxHostedWorkbook, now = Date.now): Promise<void> {
  const deadline = now() + HANDSHAKE_MS;
  const isAwaited = () => hosted.rendererState === "loading" && !hosted.page.isDestroyed;
  while (isAwaited() && now() < deadline) {
    await untilEvent(hosted, RESEND_MS);
    if (isAwaited()) sendAgentHandshake(hosted);
  }
  requireSupervisor(host);
  if (hosted.rendererState !== "ready" || !isRegistered(host, hosted)) {
    throw new Error("Xlsx renderer did not complete its trusted handshake");
  }
}

async function untilEvent({ subscribers }: XlsxHostedWorkbook, maxMs: number): Promise<void> {
  const { promise, resolve } = deferred();
  const onEvent = () => resolve();
  subscribers.add(onEvent);
  await Promise.race([promise, pause(maxMs)]);
  subscribers.delete(onEvent);
}
