/** Handles the host's requests to the bridge itself. An event after a gap is also processed. */
import {
  type InternalRequest,
  parseInternalEvent,
  parseSlidesInternalEventEnvelope,
} from "../../../pptx-runtime/contract/index.ts";
import { handleRendererFlushRequest } from "../editing/flush.ts";
import { notifyHost } from "../link/internal-calls.ts";
import { type Bridge, isGap, listenersOf } from "../link/state.ts";

export function internalEventListener(bridge: Bridge, message: unknown): void {
  const envelope = parseSlidesInternalEventEnvelope(message, bridge.stamp);
  if (!envelope || envelope.eventSequence <= bridge.lastInternalEventSequence) return;
  const call = parseInternalEvent({ method: envelope.method, request: envelope.event });
  if (!call) return;
  const followsGap = isGap(bridge.lastInternalEventSequence, envelope.eventSequence);
  bridge.lastInternalEventSequence = envelope.eventSequence;

  if (call.method === "stopPresentation") bridge.listeners.presentationStop.emit(call.request.id);
  else if (call.method === "cancelRendererFlush") bridge.flush?.cancel();
  else if (call.method === "beginRendererFlush") {
    void handleRendererFlushRequest(bridge, call.request);
    if (followsGap) notifyHost(bridge, "requestResync", { reason: "internal-event-sequence-gap" });
  } else if (call.method === "replaceInkSnapshot") {
    replayInk(bridge, call.request);
    if (followsGap)
      notifyHost(bridge, "requestInkResync", { afterSequence: bridge.binding?.lastApiEventSequence ?? 0 });
  }
}

function replayInk(bridge: Bridge, { eventId, sequence, strokes, laser }: InternalRequest<"replaceInkSnapshot">): void {
  const ink = listenersOf(bridge, "onShowInk");
  ink.emit({ type: "clear" });
  for (const { color, points } of strokes) {
    for (const [at, point] of points.entries()) {
      ink.emit(at === 0 ? { type: "stroke-start", ...point, color } : { type: "stroke-move", ...point });
    }
  }
  if (laser) ink.emit(laser);
  notifyHost(bridge, "ackPresenterInk", { eventId, sequence });
}
