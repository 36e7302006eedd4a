/** The router's dependencies, and the data that it stores for each view. */
import type { SlidesApiResponseEnvelope, SlidesIpcResult } from "../../../../pptx-runtime/contract/index.ts";
import type { SlidesApiHandlerRegistry, SlidesApiService } from "../../../../pptx-runtime/page-service/index.ts";
import type { NativeSlidesWorkspace, WorkspaceEvent } from "../../../../pptx-runtime/workspace/index.ts";
import { getOrCreate, LruCache } from "../../../../shared/index.ts";
import type { ViewPictures } from "../pictures.ts";
import type { WebContentsEntry, WebContentsRegistry } from "../registry.ts";

const MAX_RETAINED_ANSWERS = 512;

export interface RouterOptions {
  readonly workspace: NativeSlidesWorkspace;
  readonly registry: WebContentsRegistry;
  readonly pictures: ViewPictures;
  readonly publicApi: SlidesApiService;
  /** Returns an audience's reads of the deck from the snapshot of the running show. */
  readonly audiencePublicApi?: SlidesApiHandlerRegistry;
  sendEvent(webContentsId: number, event: WorkspaceEvent): void;
  /** Receives the real cause of a failure, of which the page only gets a general description. */
  diagnostic?(message: string): void;
}

/**
 * The response to a change, which is kept for a repeated request. The fingerprint shows whether a request is the same.
 */
export interface Retained<Answer> {
  readonly fingerprint: string;
  answer: Promise<Answer>;
  isChangingBinding?: boolean;
}

/** A view's requests and receipts. Every key begins with the generation of the binding under which the request was sent. */
interface Ledger {
  readonly publicAnswers: LruCache<string, Retained<SlidesApiResponseEnvelope>>;
  readonly directAnswers: LruCache<string, Retained<SlidesIpcResult>>;
  readonly sequences: Map<string, number>;
}

export interface Router extends RouterOptions {
  /** The ledgers by the id of the view's web contents. */
  readonly ledgers: Map<number, Ledger>;
}

export function ledgerOf({ ledgers }: Router, { webContentsId }: Pick<WebContentsEntry, "webContentsId">): Ledger {
  return getOrCreate(ledgers, webContentsId, () => ({
    publicAnswers: new LruCache(MAX_RETAINED_ANSWERS),
    directAnswers: new LruCache(MAX_RETAINED_ANSWERS),
    sequences: new Map(),
  }));
}

/**
 * Stores the last number under a key. False if the number isn't larger than the one before, in which case nothing is
 * stored.
 */
export function advanceSequence({ sequences }: Ledger, key: string, sequence: number): boolean {
  if (sequence <= (sequences.get(key) ?? 0)) return false;
  sequences.set(key, sequence);
  return true;
}

/**
 * Deletes a view's data. The response to the call that switches the document is kept, in case that call is repeated.
 */
export function releaseBinding(router: Router, webContentsId: number, accessToken?: string): void {
  const retained = router.ledgers.get(webContentsId)?.publicAnswers.entries() ?? [];
  router.ledgers.delete(webContentsId);
  for (const [key, call] of retained) {
    if (call.isChangingBinding) ledgerOf(router, { webContentsId }).publicAnswers.set(key, call);
  }
  router.pictures.forget(webContentsId);
  if (accessToken !== undefined) void router.publicApi.historyBatches.release(accessToken);
}
