/** The views that may send requests, and the document to which each is bound. */
import {
  type ContractStamp,
  PHASE3_INTERNAL_CONTRACT_HASH,
  PHASE3_PUBLIC_CONTRACT_HASH,
} from "../../../pptx-runtime/contract/index.ts";
import type { Actor } from "../../../pptx-runtime/workspace/index.ts";
import { CodedError } from "../../../shared/index.ts";
import { randomToken } from "./random-token.ts";
import type { RouterEvent } from "./router-event.ts";
import type { RendererLocationPolicy } from "./session/location-policy.ts";

const PATH_GRANT_TTL_MS = 60_000;

export interface PathGrant {
  readonly token: string;
  readonly path: string;
  readonly expiresAt: number;
}

/** A view's record. Others can read it, but only the registry changes it. */
export interface WebContentsEntry {
  readonly webContentsId: number;
  readonly viewEpoch: string;
  readonly locationPolicy: RendererLocationPolicy;
  readonly actor: Actor;
  readonly role: "editor" | "audience";
  /** The path that a view may open by itself. It is used up by the first attempt. */
  pathGrant?: PathGrant;
  accessToken?: string;
  viewToken?: string;
  bindingGeneration?: number;
}

type NewEntry = Pick<WebContentsEntry, "webContentsId" | "viewEpoch" | "locationPolicy" | "actor" | "pathGrant"> &
  Partial<Pick<WebContentsEntry, "role">>;

/** An error of the registry. Its code and its message are sent to the page. */
export class WebContentsRegistryError extends CodedError<
  | "IPC_SENDER_REJECTED"
  | "IPC_PATH_GRANT_REJECTED"
  | "IPC_ACCESS_NOT_BOUND"
  | "IPC_VIEW_NOT_BOUND"
  | "IPC_PERMISSION_DENIED"
> {}

export function newViewEpoch(): string {
  return randomToken("view-epoch", 24);
}

export function newPathGrant(path: string): PathGrant {
  return { token: randomToken("grant", 24), path, expiresAt: Date.now() + PATH_GRANT_TTL_MS };
}

/** An editor's actor id, which is also the id of its view in the workspace. */
export function editorActorId(webContentsId: number): string {
  return `editor:${webContentsId}`;
}

/** The fields that every internal message to and from the view has. */
export function contractStamp({ viewEpoch }: Pick<WebContentsEntry, "viewEpoch">): ContractStamp {
  return { contractHash: PHASE3_PUBLIC_CONTRACT_HASH, internalContractHash: PHASE3_INTERNAL_CONTRACT_HASH, viewEpoch };
}

export class WebContentsRegistry {
  readonly #entries = new Map<number, WebContentsEntry>();
  #lastGeneration = 0;

  register(entry: NewEntry): WebContentsEntry {
    const id = entry.webContentsId;
    if (this.#entries.has(id)) throw new Error(`WebContents ${id} is already registered`);
    const registered = { ...entry, role: entry.role ?? "editor" };
    this.#entries.set(id, registered);
    return registered;
  }

  validateSender({ webContentsId, frameUrl }: RouterEvent): WebContentsEntry {
    const entry = this.#entries.get(webContentsId);
    if (entry?.locationPolicy.allowsMainFrame(frameUrl)) return entry;
    throw new WebContentsRegistryError("IPC_SENDER_REJECTED", "The IPC sender is not an authorized Slides main frame");
  }

  consumePathGrant(entry: WebContentsEntry, token: string): string {
    const grant = entry.pathGrant;
    delete entry.pathGrant;
    if (grant?.token === token && grant.expiresAt >= Date.now()) return grant.path;
    const message = "The path grant is invalid, expired, or already consumed";
    throw new WebContentsRegistryError("IPC_PATH_GRANT_REJECTED", message);
  }

  /** Binds a view to an access. Returns the binding's generation. */
  bindAccess(entry: WebContentsEntry, accessToken: string): number {
    if (entry.accessToken !== undefined) throw new Error("The Slides WebContents already has document access");
    return this.#bind(entry, accessToken);
  }

  bindView(entry: WebContentsEntry, viewToken: string): void {
    if (entry.viewToken !== undefined) throw new Error("The Slides WebContents already has a view lease");
    entry.viewToken = viewToken;
  }

  /** Binds a view to another access. Throws if the view was revoked, rebuilt or bound again while the switch waited. */
  replaceBinding(entry: WebContentsEntry, expectedAccessToken: string, accessToken: string, viewToken: string): number {
    if (this.#entries.get(entry.webContentsId) !== entry || entry.accessToken !== expectedAccessToken) {
      throw notBound("The Slides WebContents binding changed during document switch");
    }
    entry.viewToken = viewToken;
    return this.#bind(entry, accessToken);
  }

  requireAccess({ accessToken }: WebContentsEntry): string {
    if (accessToken === undefined) throw notBound("The Slides WebContents has no active document access");
    return accessToken;
  }

  requireView({ viewToken }: WebContentsEntry): string {
    if (viewToken !== undefined) return viewToken;
    throw new WebContentsRegistryError("IPC_VIEW_NOT_BOUND", "The Slides WebContents has no active view lease");
  }

  requireBindingGeneration({ bindingGeneration }: WebContentsEntry): number {
    if (bindingGeneration !== undefined) return bindingGeneration;
    throw notBound("The Slides WebContents has no active document binding generation");
  }

  /** Finds a view for the host's own records. This doesn't authenticate the sender of a message. */
  getForHost(webContentsId: number): WebContentsEntry | undefined {
    return this.#entries.get(webContentsId);
  }

  revoke(webContentsId: number): void {
    this.#entries.delete(webContentsId);
  }

  #bind(entry: WebContentsEntry, accessToken: string): number {
    entry.accessToken = accessToken;
    entry.bindingGeneration = ++this.#lastGeneration;
    return entry.bindingGeneration;
  }
}

function notBound(message: string): WebContentsRegistryError {
  return new WebContentsRegistryError("IPC_ACCESS_NOT_BOUND", message);
}
