/** `slidesApi`: a function for each method of the table. Some have an implementation in this script. */
import {
  type DocumentEvents,
  hasTrait,
  type NativeControls,
  type PassedEvents,
  PUBLIC_SLIDES_API_INVOKE_METHODS,
  type PublicCalls,
  SLIDES_CONTROL_CHANNELS,
  SLIDES_EVENT_WIRE_SCHEMA_V1_METHODS,
  type SlidesMethod,
  type SlidesPageApi,
  type SlidesQueryResult,
} from "../../../pptx-runtime/contract/index.ts";
import { ended } from "../../../shared/index.ts";
import { createDirectEdits } from "../editing/direct-edits.ts";
import { invokePublicApi } from "../editing/public-calls.ts";
import { setShapeAdjust } from "../editing/shape-gesture.ts";
import { ensureNativeOpen, invokeBoundControl } from "../link/bootstrap.ts";
import { type Bridge, listenersOf } from "../link/state.ts";
import { readRenderSlidesEgress } from "../streams/egress.ts";
import { createRecentFiles } from "./recent-files.ts";

const BOOLEAN_SIGNALS: Partial<Record<SlidesMethod, string>> = {
  setAutoSavePref: "Auto-save preference",
  reportCloseSaveResult: "Close-save result",
};

export function createSlidesApi(bridge: Bridge): SlidesPageApi {
  return {
    ...fromTables(bridge),
    ...createDirectEdits(bridge),
    ...createRecentFiles(bridge),
    ...documentEvents(bridge),
    ...nativeControls(bridge),
    setShapeAdjust: (input) => setShapeAdjust(bridge, input),
    getRenderSlides: () => readRenderSlidesEgress(bridge),
    async consumePendingOpen(fitWidthPx) {
      await ensureNativeOpen(bridge, fitWidthPx);
      return invokePublicApi(bridge, "consumePendingOpen", [fitWidthPx]);
    },
  };
}

function fromTables(bridge: Bridge): PublicCalls & PassedEvents {
  const methods = PUBLIC_SLIDES_API_INVOKE_METHODS.map((method) => [
    method,
    (...args: unknown[]) => (hasTrait(method, "oneWay") ? signal : invokePublicApi)(bridge, method, args),
  ]);
  const events = [...SLIDES_EVENT_WIRE_SCHEMA_V1_METHODS].flatMap((name) =>
    name === "onDeckChanged" || name === "onHistoryChanged" ? [] : [[name, listenersOf(bridge, name).add]],
  );
  return Object.fromEntries([...methods, ...events]);
}

function signal(bridge: Bridge, method: SlidesMethod, args: unknown[]): void {
  const what = BOOLEAN_SIGNALS[method];
  if (what && typeof args[0] !== "boolean") throw new TypeError(`${what} must be boolean`);
  void ended(invokePublicApi(bridge, method, args));
}

function documentEvents(bridge: Bridge): DocumentEvents {
  const { listeners } = bridge;
  return {
    onEvent: listeners.workspace.add,
    onDeckChanged: listeners.deck.add,
    onSlideChanged: listeners.slide.add,
    onRefreshFailed: listeners.refreshFailed.add,
    onSlidesSent: bridge.line.sentSlides.add,
    onHistoryChanged(listener) {
      const unsubscribe = listeners.history.add(listener);
      if (bridge.binding?.history) listener(bridge.binding.history);
      return unsubscribe;
    },
  };
}

function nativeControls(bridge: Bridge): NativeControls {
  const { query, updateView, beginClose, resolveClose, continueClose, cancelClose } = SLIDES_CONTROL_CHANNELS;
  return {
    open: (request) => ensureNativeOpen(bridge, request?.fitWidthPx),
    async query(request) {
      const answer = await invokeBoundControl<SlidesQueryResult>(bridge, query, request);
      return answer.ok ? { ...answer, value: bridge.line.forPage(answer.value) } : answer;
    },
    updateView: (patch) => invokeBoundControl(bridge, updateView, patch),
    beginCloseAccess: (reason) => invokeBoundControl(bridge, beginClose, { reason }),
    resolveCloseAccess: (handle, decision) => invokeBoundControl(bridge, resolveClose, { handle, decision }),
    continueCloseAccess: (handle, action) => invokeBoundControl(bridge, continueClose, { handle, action }),
    cancelCloseAccess: (handle) => invokeBoundControl(bridge, cancelClose, { handle }),
  };
}
