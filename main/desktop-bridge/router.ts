/** The only channel on which pages send requests to the desktop. Each request gets a result record. */
import type { DesktopApp, DesktopPage } from "@quorvel/desktop";
import {
  type BridgeResult,
  DESKTOP_REQUEST_CHANNEL,
  DESKTOP_REQUESTS,
  type DesktopHandlers,
  type DesktopMethod,
  failure,
  IpcError,
  type RequestRow,
} from "../../shared/desktop/index.ts";
import { errorMessage, isRecord } from "../../shared/index.ts";
import { appendLog, type Installation } from "../base/index.ts";
import { isLoopbackHost, isSubdomain, readMakerDomains } from "../window/index.ts";

interface Caller {
  readonly url: string;
  readonly isMainWindow: boolean;
  readonly cloudDomain: string | undefined;
}

const MAIN_WINDOW_ONLY = /^(pet|recovery|login)\.|^sites\.localThumbnail$/;

/**
 * A loopback address doesn't prove who sent a request, since any program can listen on such a port. But the platform
 * only accepts requests from the origin that this program has loaded into the page.
 */
export function registerIpcHandlers(
  { app, installation }: { readonly app: DesktopApp; readonly installation: Installation },
  handlers: DesktopHandlers,
  isMainSender: (page: DesktopPage) => boolean,
): void {
  const cloudDomain = readMakerDomains(installation).cloud;
  app.messages.handle(DESKTOP_REQUEST_CHANNEL, ({ page, url }, request) =>
    route(handlers, { url, isMainWindow: isMainSender(page), cloudDomain }, request),
  );
}

/** Handles a request. A method without a handler fails with UNKNOWN_CHANNEL. */
export async function route(
  handlers: Partial<DesktopHandlers>,
  caller: Caller,
  request: unknown,
): Promise<BridgeResult> {
  const { channel, payload } = isRecord(request) ? request : {};
  try {
    if (typeof channel !== "string") throw new IpcError("INVALID_PAYLOAD", "IPC channel must be a string");
    return refusal(channel, caller) ?? (await run(handlers, channel, payload));
  } catch (error) {
    const message = errorMessage(error);
    appendLog(`[ipc] ${typeof channel === "string" ? channel : typeof channel} failed: ${message}`, "ERROR");
    return failure(error instanceof IpcError ? error.code : "INTERNAL", message);
  }
}

function refusal(name: string, { url, isMainWindow, cloudDomain }: Caller): BridgeResult | undefined {
  const { protocol, hostname = "", origin } = URL.canParse(url) ? new URL(url) : {};
  if (protocol !== "file:" && !isLoopbackHost(hostname)) {
    if (!isSubdomain(hostname, cloudDomain)) {
      appendLog(`[ipc] denied ${name} from unknown origin`, "WARN", "ipc");
      return failure("FORBIDDEN_ORIGIN", "IPC denied from unknown origin");
    }
    if (!name.startsWith("window.")) {
      appendLog(`[ipc] denied ${name} from cloud origin ${origin}`, "WARN", "ipc");
      return failure("FORBIDDEN_ORIGIN", "Cloud pages may call only the window methods");
    }
  }
  return MAIN_WINDOW_ONLY.test(name) && !isMainWindow
    ? failure("FORBIDDEN_SENDER", "IPC requires the main window")
    : undefined;
}

async function run(handlers: Partial<DesktopHandlers>, name: string, payload: unknown): Promise<BridgeResult> {
  const handler = isMethod(name) && handlers[name];
  if (!handler) throw new IpcError("UNKNOWN_CHANNEL", `No handler for channel "${name}"`);
  const row: RequestRow = DESKTOP_REQUESTS[name];
  const checked = row.payload.safeParse(payload);
  if (!checked.success) {
    const [complaint] = checked.error.issues;
    return failure("INVALID_PAYLOAD", row.invalid?.replace("<name>", name) ?? complaint?.message ?? name);
  }
  // The schema and the handler belong to the same method, but TypeScript can't infer that for a union.
  return handler(checked.data as never);
}

function isMethod(name: string): name is DesktopMethod {
  return Object.hasOwn(DESKTOP_REQUESTS, name);
}
