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
    // Earlier events may have come before the binding, and the page gets its first slides after it.
    if (held.lastEventSequence === 0) held.ordered = held.revision;
    return true;
  }
  if (held && bindingGeneration <= held.identity.bindingGeneration) return false;
  clearTimeout(held?.refreshTimer);
  bridge.binding = {
    identity: { documentId, bindingGeneration },
    revision,
    stateId,
    ordered: revision,
    reordered: revision,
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

/** Whether an edit with these arguments is for one slide, which it names by its place. */
function isOnSlide([edit]: readonly unknown[]): boolean {
  return isRecord(edit) && Number(edit.slideIndex) >= 0;
}

/** Whether an edit with these arguments names any slides by their places. An index of -1 stands for all slides. */
function namesSlides([edit]: readonly unknown[]): boolean {
  if (!isRecord(edit)) return typeof edit === "number";
  return edit.slideIndex !== -1 && Object.keys(edit).some((field) => field === "ops" || /Ind(ex|ices)$/.test(field));
}

/**
 * The revision on which an edit with these arguments was planned. `shown` is the binding's `ordered` when the page has
 * asked for the edit: the page may have got another order while the edit waited for earlier ones.
 */
export function plannedRevision(binding: Binding, args: readonly unknown[], shown = binding.ordered): number {
  if (!namesSlides(args)) return binding.revision;
  return binding.reordered > shown ? shown : binding.ordered;
}

/**
 * The revision since which the slides have had the order that the page shows. Undefined if they may have another by
 * now.
 */
export function orderedSince({ revision, ordered, reordered }: Binding): number | undefined {
  return ordered === revision && ordered >= reordered ? reordered : undefined;
}

/** Notes by an event what has become of the slides' order up to a revision. */
export function observeOrder(binding: Binding, revision: number, isReordered: boolean): void {
  if (isReordered) binding.reordered = Math.max(binding.reordered, revision);
  else if (binding.ordered >= binding.reordered) binding.ordered = Math.max(binding.ordered, revision);
}

/**
 * Notes an edit of the page by the revision that it has led to. Except after undo and redo, which have no arguments, the
 * page shows the new order by itself. If others have edited in between, only the events tell what the order is.
 */
export function noteOwnEdit(binding: Binding, revisionAfter: number, args: readonly unknown[]): void {
  binding.ownRevision = Math.max(binding.ownRevision, revisionAfter);
  if (args.length === 0 || binding.ordered !== revisionAfter - 1) return;
  binding.ordered = revisionAfter;
  if (!isOnSlide(args)) binding.reordered = revisionAfter;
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
