/**
 * Keeps the page's slides up to date. Changes are collected until there is a pause, and then fetched with a single
 * request at a time. If that fails, they are fetched again, or the page is told.
 */
import { type ChangedSlide, type DeckState, SLIDES_CONTROL_CHANNELS } from "../../../pptx-runtime/contract/index.ts";
import { errorCode, errorMessage, minOf } from "../../../shared/index.ts";
import { invokePublicApi } from "../editing/public-calls.ts";
import { noteDrawn, observeRevision } from "../link/binding.ts";
import { invokeBoundControl, unwrap } from "../link/bootstrap.ts";
import { sendInternalBridge } from "../link/internal-calls.ts";
import type { Binding, Bridge, Staleness } from "../link/state.ts";
import { readFullState } from "../streams/egress.ts";

const RENDER_RECONCILE_IDLE_MS = 32;

type Fetched = { readonly deck?: DeckState; readonly slides?: readonly ChangedSlide[] };

export function scheduleRenderRefresh(bridge: Bridge, binding: Binding, stale: Staleness): void {
  markStale(binding, stale);
  clearTimeout(binding.refreshTimer);
  binding.refreshTimer = setTimeout(() => void refresh(bridge, binding), RENDER_RECONCILE_IDLE_MS);
}

/** Fetches the whole deck, after events were lost or a request has failed. */
export function requestFullSync(bridge: Bridge, binding: Binding, fullSyncReason: string): void {
  markStale(binding, { slideIndices: [], fullSyncReason });
  void refresh(bridge, binding);
}

/** Asks for a slide by its place or its id. */
export async function querySlide(bridge: Bridge, wanted: number | string): Promise<Omit<ChangedSlide, "size">> {
  const named = typeof wanted === "string" ? { slideId: wanted } : { slideIndex: wanted };
  const { slideIndex, slide, revision, stateId } = await query<ChangedSlide>(bridge, { kind: "slide", ...named });
  return { slideIndex, slide, revision, stateId };
}

function markStale(binding: Binding, stale: Staleness): void {
  const slideIndices = [...new Set([...(binding.stale?.slideIndices ?? []), ...stale.slideIndices])];
  binding.stale = { ...binding.stale, ...stale, slideIndices };
}

async function refresh(bridge: Bridge, binding: Binding): Promise<void> {
  const { stale, heard } = binding;
  if (!stale || binding.isRefreshing || bridge.binding !== binding) return;
  delete binding.stale;
  binding.isRefreshing = true;
  const outcome = await fetchStale(bridge, stale).catch((error: unknown) => ({ error }));
  binding.isRefreshing = false;
  if (bridge.binding !== binding) return;

  if (!("error" in outcome)) {
    // Others may go on editing all the time, so there may never be a moment at which nothing is left to fetch.
    if (deliver(bridge, binding, outcome)) noteDrawn(binding, outcome.deck?.revision ?? heard);
    else markStale(binding, stale);
  } else if (stale.fullSyncReason === undefined)
    markStale(binding, { ...stale, fullSyncReason: "render-query-failed" });
  else {
    // The next attempt is made at the next change, and not at once.
    markStale(binding, stale);
    const { error } = outcome;
    bridge.listeners.refreshFailed.emit({
      code: errorCode(error) ?? "SLIDES_REFRESH_FAILED",
      message: errorMessage(error),
    });
    return;
  }
  if (binding.stale) scheduleRenderRefresh(bridge, binding, { slideIndices: [] });
}

/**
 * Passes slides to the page. Returns false if the page has edited the document meanwhile: the slides would undo an edit
 * that it already shows. The edits of others are fetched next, so a page keeps up with them however many there are.
 */
function deliver({ listeners }: Bridge, binding: Binding, { deck, slides = [] }: Fetched): boolean {
  const revisions = (deck ? [deck] : slides).map(({ revision }) => revision);
  if (minOf(revisions, binding.ownRevision) < binding.ownRevision) return false;
  if (deck) {
    observeRevision(binding, deck);
    listeners.deck.emit(deck);
  }
  for (const slide of slides) listeners.slide.emit(slide);
  return true;
}

async function fetchStale(bridge: Bridge, { slideIndices, wholeDeck, fullSyncReason }: Staleness): Promise<Fetched> {
  if (fullSyncReason !== undefined) {
    await sendInternalBridge(bridge, "requestFullSync", { reason: fullSyncReason });
    return { deck: await readFullState(bridge) };
  }
  if (wholeDeck) {
    if (!bridge.listeners.deck.isHeard) return {};
    const whole = query<DeckState>(bridge, { kind: "full-state" });
    const [{ slides, revision, stateId }, size] = await Promise.all([whole, slideSize(bridge)]);
    return { deck: { slides, size, revision, stateId } };
  }
  if (!bridge.listeners.slide.isHeard || slideIndices.length === 0) return {};
  const queries = slideIndices.toSorted((a, b) => a - b).map((slideIndex) => querySlide(bridge, slideIndex));
  const [slides, size] = await Promise.all([Promise.all(queries), slideSize(bridge)]);
  return { slides: slides.map((slide) => ({ ...slide, size })) };
}

async function query<Result>(bridge: Bridge, asked: object): Promise<Result> {
  return bridge.line.forPage(unwrap(await invokeBoundControl<Result>(bridge, SLIDES_CONTROL_CHANNELS.query, asked)));
}

async function slideSize(bridge: Bridge) {
  const size = await invokePublicApi(bridge, "getSlideSize", []);
  if (!size) throw new Error("The slide size is unavailable");
  return size;
}
