/** Answers the page's control requests in the main process: checks the sender and the request, and wraps the outcome. */
import type { Sender } from "@quorvel/desktop";
import { CodedError, errorMessage, isRecord } from "../../shared/index.ts";
import {
  isControlRequest,
  MAX_REASON_LENGTH,
  type SurfaceControlData,
  type SurfaceControlKind,
  type SurfaceControlReply,
  type SurfaceControlRequest,
} from "../../shared/surfaces/index.ts";
import type { HostedSurfaceManager } from "./manager.ts";

type SurfaceControlHandlers = {
  readonly [Kind in SurfaceControlKind]?: (
    request: SurfaceControlRequest<Kind>,
  ) => SurfaceControlData[Kind] | Promise<SurfaceControlData[Kind]>;
};

/** An error whose code is passed on to the page. Other errors have none there. */
export class SurfaceRefusal extends CodedError {}

interface SurfaceRouterOptions {
  readonly manager: HostedSurfaceManager;
  readonly host: string;
  readonly noun: string;
  readonly shellPageId: number;
  readonly allowsFrameUrl: (url: string) => boolean;
  /** Handles the requests that don't go to the manager. Kinds without a handler are unknown. */
  readonly handlers?: SurfaceControlHandlers;
}

export class HostedSurfaceControlRouter {
  readonly #options: SurfaceRouterOptions;
  readonly #handlers: SurfaceControlHandlers;

  constructor(options: SurfaceRouterOptions) {
    this.#options = options;
    this.#handlers = { ...managerHandlers(options), ...options.handlers };
  }

  /** Tells whether a request comes from the shell's page. The platform only passes on requests of main frames. */
  isShell({ page, url }: Pick<Sender<{ readonly id: number }>, "page" | "url">): boolean {
    return page.id === this.#options.shellPageId && this.#options.allowsFrameUrl(url);
  }

  /** Answers a request. Never fails. */
  async invoke(sender: Parameters<typeof this.isShell>[0], payload: unknown): Promise<SurfaceControlReply> {
    const { noun } = this.#options;
    if (!this.isShell(sender)) return refusal("UNTRUSTED_SENDER", `${noun} surface control sender is not trusted`);
    if (!isRecord(payload) || typeof payload.kind !== "string")
      return refusal("INVALID_REQUEST", "Invalid control request");
    const operation = isControlRequest(payload) && operationFor(this.#handlers, payload);
    if (!operation) return refusal("INVALID_REQUEST", `Unknown fields or invalid ${noun} surface control request`);
    try {
      return { protocolVersion: 1, ok: true, data: await operation() };
    } catch (error) {
      return refusal(error instanceof SurfaceRefusal ? error.code : "CONTROL_REJECTED", errorMessage(error));
    }
  }
}

function operationFor<Kind extends SurfaceControlKind>(
  handlers: SurfaceControlHandlers,
  request: { readonly kind: Kind } & SurfaceControlRequest<Kind>,
) {
  const handler = handlers[request.kind];
  return handler && (() => handler(request));
}

function refusal(code: string, message: string): SurfaceControlReply {
  // The page refuses longer messages, and wouldn't learn the reason.
  return { protocolVersion: 1, ok: false, code, message: message.slice(0, MAX_REASON_LENGTH) || code };
}

function managerHandlers({ manager, host }: SurfaceRouterOptions): SurfaceControlHandlers {
  return {
    snapshot: () => manager.snapshotForHost(host),
    "open-artifact": ({ attestation }) => manager.openAuthorized(host, { source: "artifact-attestation", attestation }),
    "is-in-use": () => manager.isInUse(host),
    "attach-slot": ({ surface, ...layout }) => manager.attachSlot(surface, layout),
    activate: ({ surface, focus }) => manager.activate(surface, { focus }),
    deactivate: ({ surface }) => manager.deactivate(surface),
    "begin-close": ({ surface, reason }) =>
      reason === "replacement" ? manager.beginReplacement(surface) : manager.beginClose(surface, reason),
    "is-task-protected": ({ surface }) => manager.isTaskProtected(surface),
    "inspect-close": ({ surface }) => manager.inspectClose(surface),
    "resolve-close": ({ surface, decision }) => manager.resolveClose(surface, decision),
    "continue-close": ({ surface, action }) => manager.continueClose(surface, action),
    "cancel-close": ({ surface }) => manager.cancelClose(surface),
    recover: ({ surface, action }) => manager.recover(surface, action),
    "acquire-overlay": ({ overlayToken, cutout }) => manager.acquireOverlay(host, overlayToken, cutout),
    "release-overlay": ({ overlayToken }) => manager.releaseOverlay(host, overlayToken),
    "register-thread"({ surface, threadId }) {
      manager.registerThread(surface, host, threadId);
      return null;
    },
    "reserve-send"({ surface, ownerKey, active }) {
      manager.reserveSending(surface, host, ownerKey, active);
      return null;
    },
  };
}
