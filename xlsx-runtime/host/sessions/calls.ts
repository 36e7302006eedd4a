/** Requests to the sidecar for an open workbook. If the sidecar was restarted, the workbook is opened again first. */
import { ended } from "../../../shared/index.ts";
import type { SidecarAnswer, SidecarMethod, SidecarRequest } from "../../sidecar/index.ts";
import { type SidecarClient, SidecarGoneError } from "../sidecar-client/supervisor.ts";
import { requireRuntime } from "../state/runtime.ts";
import type { FileSession, SheetsView } from "../state/view.ts";

/** Finds a workbook by its id. Views can't access the workbooks of others. */
export function sessionOf(view: SheetsView, sessionId: unknown): FileSession {
  const session = typeof sessionId === "string" ? view.sessions.get(sessionId) : undefined;
  if (!session) throw new Error("NO_SESSION: the workbook is not open in this view");
  return session;
}

export async function callSession<Method extends SidecarMethod>(
  session: FileSession,
  method: Method,
  request: SidecarRequest<Method>,
): Promise<SidecarAnswer<Method>> {
  const client = await clientFor(session);
  return client.call(method, request);
}

/** Sends a request that changes nothing. If the sidecar crashes, it is repeated once. */
export async function readSession<Method extends SidecarMethod>(
  session: FileSession,
  method: Method,
  request: SidecarRequest<Method>,
): Promise<SidecarAnswer<Method>> {
  return callSession(session, method, request).catch((error) => {
    if (error instanceof SidecarGoneError) return callSession(session, method, request);
    throw error;
  });
}

export function closeSession(view: SheetsView, session: FileSession): void {
  view.sessions.delete(session.id);
  if (view.bound === session) view.bound = [...view.sessions.values()].at(-1);
  if (!session.client.isGone) void ended(session.client.call("closeWorkbook", { sessionId: session.id }));
}

async function clientFor(session: FileSession): Promise<SidecarClient> {
  const client = requireRuntime().options.sidecarClient();
  if (session.client === client) return client;
  session.reopening ??= reopen(session, client).finally(() => {
    session.reopening = undefined;
  });
  await session.reopening;
  return session.client;
}

async function reopen(session: FileSession, client: SidecarClient): Promise<void> {
  const { id: sessionId, path, file } = session;
  await client.call("openWorkbook", { sessionId, path, expectedSha256: file.sha256 });
  session.client = client;
}
