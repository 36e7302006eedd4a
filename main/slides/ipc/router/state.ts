/** The router's dependencies, and the little that it remembers of each view. */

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
  /** Gets the true cause of every failure that the page hears of only in general terms. */
  diagnostic?(message: string): void;
}

/** A mutation's answer, kept so that a repeat of the request gets it again. The fingerprint tells a repeat. */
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

/** False, and nothing is noted, for a number that is not above the last one under this key. */
export function advanceSequence({ sequences }: Ledger, key: string, sequence: number): boolean {
  if (sequence <= (sequences.get(key) ?? 0)) return false;
  sequences.set(key, sequence);
  return true;
}

/** The answer of the very call that is switching the document stays, for a repeat of that call. */
export function releaseBinding(router: Router, webContentsId: number, accessToken?: string): void {
  const retained = router.ledgers.get(webContentsId)?.publicAnswers.entries() ?? [];
  router.ledgers.delete(webContentsId);
  for (const [key, call] of retained) {
    if (call.isChangingBinding) ledgerOf(router, { webContentsId }).publicAnswers.set(key, call);
  }
  router.pictures.forget(webContentsId);
  if (accessToken !== undefined) void router.publicApi.historyBatches.release(accessToken);
}
