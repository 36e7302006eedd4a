/** Handles the public events. Most are passed to the page unchanged. */
import {
  isSameBinding,
  isSlidesEventName,
  type SlidesPublicApiEventEnvelope,
} from "../../../pptx-runtime/contract/index.ts";
import { notifyHost } from "../link/internal-calls.ts";
import { type Bridge, isGap, listenersOf } from "../link/state.ts";
import { requestFullSync } from "./refresh.ts";
import { isForView } from "./workspace-events.ts";

export function apiEventListener(bridge: Bridge, message: unknown): void {
  const { binding } = bridge;
  if (!binding || !isForView<SlidesPublicApiEventEnvelope>(bridge, message)) return;
  const { name, args, eventSequence } = message;
  const last = binding.lastApiEventSequence;
  if (!isSameBinding(binding.identity, message) || eventSequence <= last || !isSlidesEventName(name)) return;
  binding.lastApiEventSequence = eventSequence;

  const followsGap = isGap(last, eventSequence);
  if (name === "onDeckChanged") {
    // The event only means that the deck must be read again.
    requestFullSync(bridge, binding, followsGap ? "public-api-event-sequence-gap" : "public-api-deck-unversioned");
  } else if (followsGap) {
    if (name === "onShowInk") notifyHost(bridge, "requestInkResync", { afterSequence: last });
  } else if (name !== "onHistoryChanged")
    listenersOf(bridge, name).emit(...args.map((arg) => bridge.line.forPage(arg)));
}
