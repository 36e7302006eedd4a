/**
 * Manages the document of all clients without a capability. It is the one that had the focus when the first of them
 * connected.
 */
import { errorCode, errorMessage, isOneOf } from "../../../shared/index.ts";
import type { IssuedCapability } from "../adapter/issue.ts";
import { LivePptxHttpError } from "../errors.ts";
import { AS_LONG_AS_POSSIBLE_MS, type FocusedBinding, type Server } from "./records.ts";

const LAPSED = ["CAPABILITY_INVALID", "CAPABILITY_EXPIRED"] as const;

export function bindFocusedDocument(server: Server): Promise<IssuedCapability> {
  server.focusing ??= replaceBinding(server).finally(() => delete server.focusing);
  return server.focusing;
}

async function replaceBinding(server: Server): Promise<IssuedCapability> {
  const { adapter, resolveSourceAccessToken } = server.settings;
  const sourceAccessToken = resolveSourceAccessToken();
  if (!sourceAccessToken) throw noFocusedDocument();
  const issued = await adapter.bindExactSession({ sourceAccessToken, ttlMs: AS_LONG_AS_POSSIBLE_MS });
  const { bindingId, documentId, capability } = issued;
  adapter.pinBinding(bindingId);
  const previous = server.focused;
  server.focused = { bindingId, documentId, capability };
  if (previous) {
    adapter.revoke(previous.capability);
    adapter.unpinBinding(previous.bindingId);
  }
  return issued;
}

function noFocusedDocument(): LivePptxHttpError {
  return new LivePptxHttpError(409, "NO_FOCUSED_PPT_SESSION", "Focus an open PPT window first");
}

export function focusedCapability({ focused }: Server): string {
  if (!focused) throw noFocusedDocument();
  return focused.capability;
}

/** Makes sure that `focusedCapability` is valid. A closed document is never replaced by another one automatically. */
export async function authorizeFocused(server: Server): Promise<void> {
  if (server.focusing || !server.focused) await bindFocusedDocument(server);
  const { focused } = server;
  if (!focused) throw noFocusedDocument();
  try {
    await checkOrRenew(server, focused);
  } catch (error) {
    if (server.focused !== focused) return authorizeFocused(server);
    throw new LivePptxHttpError(
      409,
      "PINNED_DOCUMENT_UNAVAILABLE",
      `The bound document ${focused.documentId} is no longer available (${errorMessage(error)}). POST /rebind to bind the document now in the foreground.`,
    );
  }
}

async function checkOrRenew({ settings: { adapter } }: Server, focused: FocusedBinding): Promise<void> {
  try {
    adapter.documentId(focused.capability);
  } catch (error) {
    if (!isOneOf(errorCode(error), LAPSED)) throw error;
    focused.renewal ??= adapter
      .renewExactSession({ bindingId: focused.bindingId, ttlMs: AS_LONG_AS_POSSIBLE_MS })
      .then(({ capability }) => {
        focused.capability = capability;
      })
      .finally(() => delete focused.renewal);
    await focused.renewal;
  }
}
