/** Exchanges handshakes with pages. A page is ready once it has echoed the one for this epoch. */
import { deferred, pause } from "../../../../shared/index.ts";
import { requireSupervisor, type WorkbookHost } from "../state/host.ts";
import { isRegistered, send, type XlsxHostedWorkbook } from "../state/hosted.ts";

const HANDSHAKE_MS = 60_000;
/** The handshake is repeated, since a page whose listeners start late misses the first. */
const RESEND_MS = 250;

/** Sends the handshake. It is delayed while another file is loading into the page, which gets it after its confirmation. */
export function sendAgentHandshake(hosted: XlsxHostedWorkbook): void {
  const { workbookSessionId, rendererEpoch, revision, agentCapability: capability, pendingFileSessionId } = hosted;
  if (pendingFileSessionId !== undefined) return;
  send(hosted, "agentHandshake", { workbookSessionId, rendererEpoch, revision, capability });
}

export async function awaitHandshake(host: WorkbookHost, hosted: XlsxHostedWorkbook): Promise<void> {
  const deadline = Date.now() + HANDSHAKE_MS;
  const isAwaited = () => hosted.rendererState === "loading" && !hosted.page.isDestroyed;
  while (isAwaited() && Date.now() < deadline) {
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
