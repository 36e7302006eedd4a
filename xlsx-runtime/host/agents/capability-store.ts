/**
 * Capabilities for agents' requests. Each is for one workbook and certain actions, and expires soon after it was
 * issued.
 */
import { randomBytes } from "node:crypto";

interface CapabilityRequest {
  readonly threadId: string;
  readonly workbookSessionId: string;
  readonly handle: string;
  readonly rendererEpoch: number;
  readonly clientId?: string | undefined;
  readonly toolProfile: string;
}

export type CapabilityBinding = Pick<
  CapabilityRequest,
  "threadId" | "workbookSessionId" | "rendererEpoch" | "toolProfile"
>;

const LIFETIME_MS = 120_000;

export class XlsxCapabilityStore {
  readonly #issued = new Map<string, CapabilityRequest & { readonly expiresAt: number }>();
  readonly #now: () => number;

  constructor(now = Date.now) {
    this.#now = now;
  }

  bind(request: CapabilityRequest): string {
    this.#forgetExpired();
    const capability = randomBytes(32).toString("base64url");
    this.#issued.set(capability, { ...request, expiresAt: this.#now() + LIFETIME_MS });
    return capability;
  }

  /** Undefined if the capability was revoked or has expired. */
  resolve(capability: string): CapabilityBinding | undefined {
    const issued = this.#issued.get(capability);
    if (!issued || issued.expiresAt <= this.#now()) return undefined;
    const { threadId, workbookSessionId, rendererEpoch, toolProfile } = issued;
    return { threadId, workbookSessionId, rendererEpoch, toolProfile };
  }

  revoke(capability: string): void {
    this.#issued.delete(capability);
  }

  revokeForWorkbook(workbookSessionId: string): void {
    this.#forget((issued) => issued.workbookSessionId === workbookSessionId);
  }

  /** Ends the capabilities of earlier epochs of a workbook. */
  rotateEpoch(workbookSessionId: string, rendererEpoch: number): void {
    this.#forget((issued) => issued.workbookSessionId === workbookSessionId && issued.rendererEpoch !== rendererEpoch);
  }

  #forgetExpired(): void {
    const now = this.#now();
    this.#forget(({ expiresAt }) => expiresAt <= now);
  }

  #forget(isOver: (issued: CapabilityRequest & { readonly expiresAt: number }) => boolean): void {
    for (const [capability, issued] of this.#issued) if (isOver(issued)) this.#issued.delete(capability);
  }
}
