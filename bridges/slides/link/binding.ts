/**
 * Keeps track of the view's document and its revision. Both numbers only increase, so answers and events can arrive in
 * any order.
 */
import { type DocumentBinding, type DocumentVersion, isSameBinding } from "../../../pptx-runtime/contract/index.ts";
import { CodedError, isRecord } from "../../../shared/index.ts";
import type { Binding, Bridge } from "./state.ts";

/** Returns false if the offer belongs to an earlier binding. */
export function adoptDocumentBinding(bridge: Bridge, offer: DocumentBinding): boolean {
  const held = bridge.binding;
  const { documentId, bindingGeneration, revision, stateId } = offer;
  if (held && isSameBinding(held.identity, offer)) {
    if (revision >= held.revision) Object.assign(held, { revision, stateId });
    return true;
  }
  if (held && bindingGeneration <= held.identity.bindingGeneration) return false;
  clearTimeout(held?.refreshTimer);
  bridge.binding = {
    identity: { documentId, bindingGeneration },
    revision,
    stateId,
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

/** The revision on which an edit with these arguments was planned. */
export function plannedRevision({ revision, orderedUntil }: Binding, [edit]: readonly unknown[]): number {
  // An index of -1 stands for all slides.
  return isRecord(edit) && Number(edit.slideIndex) >= 0 ? (orderedUntil ?? revision) : revision;
}

/**
 * Notes an edit of the page by the revision that it has led to. The page shows the new order by itself, except after
 * undo and redo.
 */
export function noteOwnEdit(binding: Binding, revisionAfter = 0): void {
  if (binding.orderedUntil === revisionAfter - 1) delete binding.orderedUntil;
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
