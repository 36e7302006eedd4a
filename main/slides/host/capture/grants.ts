import { randomToken } from "../../ipc/index.ts";

type SourceKind = "screen" | "window";

export interface DisplayCaptureGrant {
  readonly token: string;
  readonly viewEpoch: string;
  readonly kinds: readonly SourceKind[];
  readonly expiresAt: number;
}

const GRANT_MS = 5000;

/**
 * Permits screen captures. A view has at most one grant, which is used up by its next request, even by a refused one.
 */
export class PptxDisplayCaptureBroker {
  readonly #grants = new Map<number, DisplayCaptureGrant>();
  readonly #now: () => number;

  constructor(now = Date.now) {
    this.#now = now;
  }

  grant(viewId: number, viewEpoch: string, kinds: readonly SourceKind[]): string {
    const token = randomToken("display-grant", 24);
    this.#grants.set(viewId, { token, viewEpoch, kinds, expiresAt: this.#now() + GRANT_MS });
    return token;
  }

  spend(viewId: number, viewEpoch: string, token: string): DisplayCaptureGrant | undefined {
    const grant = this.#grants.get(viewId);
    this.revoke(viewId);
    return grant?.token === token && grant.viewEpoch === viewEpoch && grant.expiresAt >= this.#now()
      ? grant
      : undefined;
  }

  revoke(viewId: number): void {
    this.#grants.delete(viewId);
  }
}
