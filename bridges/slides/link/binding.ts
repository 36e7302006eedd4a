/**
 * Keeps track of the view's document and its revision. Both numbers only increase, so answers and events can arrive in
 * any order.
 */
import { type DocumentBinding, type DocumentVersion, isSameBinding } from "../../../pptx-runtime/contract/index.ts";
import type { ShownDeck } from "../../../pptx-runtime/workspace/index.ts";
import { CodedError } from "../../../shared/index.ts";
import type { Binding, Bridge } from "./state.ts";

/** Returns false if the offer belongs to an earlier binding. */
export function adoptDocumentBinding(bridge: Bridge, offer: DocumentBinding): boolean {
  const held = bridge.binding;
  const { documentId, bindingGeneration, revision, stateId } = offer;
  if (held && isSameBinding(held.identity, offer)) {
    if (revision >= held.revision) Object.assign(held, { revision, stateId });
    // Earlier events may have come before the binding, and the page gets its first slides after it.
    if (held.lastEventSequence === 0) held.heard = held.drawn = held.revision;
    return true;
  }
  if (held && bindingGeneration <= held.identity.bindingGeneration) return false;
  clearTimeout(held?.refreshTimer);
  bridge.binding = {
    identity: { documentId, bindingGeneration },
    revision,
    stateId,
    heard: revision,
    drawn: revision,
    ownRevision: revision,
    lastEventSequence: 0,
    lastApiEventSequence: 0,
    sendSequences: new Map(),
    directMutationSequence: 0,
    isRefreshing: false,
  };
  return true;
}

export function observeRevision(binding: Binding, { revision, stateId }: Partial<DocumentVersion>): void {
  if (revision === undefined || revision <= binding.revision) return;
  binding.revision = revision;
  binding.stateId = stateId ?? binding.stateId;
}

/** Notes that the page has got everything that others have changed up to a revision. */
export function noteDrawn(binding: Binding, revision: number): void {
  binding.drawn = Math.max(binding.drawn, revision);
}

/**
 * What the page shows at this moment. A request names slides by their places there, even if it has to wait while the
 * page gets another order.
 */
export function shownDeck({ binding, slideIds }: Bridge): ShownDeck | undefined {
  return binding && slideIds && { revision: binding.drawn, slideIds };
}

/** Notes the revision to which an edit of the page has led. */
export function noteOwnEdit(binding: Binding, revisionAfter: number): void {
  binding.ownRevision = Math.max(binding.ownRevision, revisionAfter);
}

export function requireCurrentDocumentBinding({ binding }: Bridge): Binding {
  if (!binding) throw new CodedError("SLIDES_BINDING_UNAVAILABLE", "The native Slides binding is unavailable");
  return binding;
}

/** Throws if the document was switched. `what` is the beginning of the message. */
export function assertCurrentDocumentBinding(bridge: Bridge, binding: Binding, what = "The Slides operation"): void {
  if (bridge.binding !== binding) throw staleBinding(what);
}

export function staleBinding(what: string): CodedError {
  return new CodedError("SLIDES_BINDING_STALE", `${what} belongs to a stale document binding`);
}
