/** `slidesRuntime`: the host's services that aren't part of the public API. */
import { z } from "zod";
import {
  type RenderSlide,
  SLIDES_BOOTSTRAP_FAILURE_CODES,
  SLIDES_CHANNELS,
  type SlidesPageRuntime,
  type SnapshotSlideHandler,
} from "../../../pptx-runtime/contract/index.ts";
import { errorMessage, isOneOf } from "../../../shared/index.ts";
import { invokePublicApi } from "../editing/public-calls.ts";
import { requestFullSync } from "../events/refresh.ts";
import { getRuntimeBootstrap } from "../link/bootstrap.ts";
import { dispatchInternalSend, invokeInternalBridge, sendInternalBridge } from "../link/internal-calls.ts";
import { HandlerSlot, Listeners } from "../link/listeners.ts";
import type { Bridge } from "../link/state.ts";
import { openResourceIngress } from "../streams/ingress.ts";
import { checked } from "./checks.ts";
import { createRelays } from "./relays.ts";

const FAILED = "snapshot failed";
const snapshotRequest = z.object({ requestId: z.string().min(1), slide: z.custom<RenderSlide>() });
const snapshot = z.object({ pngBase64: z.string(), width: z.number(), height: z.number() });

const dialogRequestId = z.string().min(1).max(128);
const dialogAction = z.object({ requestId: dialogRequestId, action: z.enum(["confirm", "cancel"]) });
const conflict = z.object({ code: z.string(), message: z.string() });

const streamToken = z.string();
const streamedImages = z.object({ dir: z.string(), baseName: z.string(), streamToken });
const streamedPages = z.object({ widthPx: z.number().positive(), heightPx: z.number().positive(), streamToken });
const streamedPdf = streamedPages.extend({ filePath: z.string() });

export function createRuntime(bridge: Bridge): SlidesPageRuntime {
  const { line } = bridge;

  function notices<Notice>(channel: string, label: string, schema: () => z.ZodType<Notice>) {
    const listeners = new Listeners<[Notice]>(label);
    line.on(channel, (message) => {
      const parsed = schema().safeParse(message);
      if (parsed.success) listeners.emit(parsed.data);
    });
    return listeners.add;
  }

  return {
    getRuntimeBootstrap: () => getRuntimeBootstrap(bridge),
    reportBootstrapFailure(given) {
      const code = isOneOf(given, SLIDES_BOOTSTRAP_FAILURE_CODES) ? given : "SLIDES_BOOTSTRAP_FAILED";
      dispatchInternalSend(bridge, "rendererBootstrapFailed", { code });
    },
    getRuntimeCapabilities: () => invokeInternalBridge(bridge, "capabilities", {}),
    viewReady: (revision) => sendInternalBridge(bridge, "viewReady", { revision }),
    onRendererFlush: bridge.flushHandler.set,
    onSnapshotSlide: serveSnapshots(bridge),
    documentRevision: () => bridge.binding?.revision ?? 0,
    showSlides(slideIds) {
      bridge.slideIds = [...slideIds];
    },
    refreshDeck() {
      if (bridge.binding) requestFullSync(bridge, bridge.binding, "page-request");
    },
    readPicture: (address) => line.readPicture(address),

    hasConversation: !bridge.start.ownWindow,
    initialAutoSaveEnabled: bridge.start.autoSave,
    getUiPreferences: () => invokeInternalBridge(bridge, "getUiPreferences", {}),
    setUiPreference: (request) => invokeInternalBridge(bridge, "setUiPreference", request),
    onAutoSavePreference: notices(SLIDES_CHANNELS.autoSavePreference, "Auto-save", () => z.boolean()),
    onAutosaveConflict: notices(SLIDES_CHANNELS.autosaveConflict, "Auto-save conflict", () => conflict),

    onTaskCloseDialog: notices(SLIDES_CHANNELS.taskCloseState, "Task close", () => dialogRequestId.nullable()),
    chooseTaskCloseDialog(requestId, action) {
      const choice = dialogAction.safeParse({ requestId, action }).data;
      if (choice) line.host.send(SLIDES_CHANNELS.taskCloseAction, choice);
    },

    startPresentation: (id, mode) => invokeInternalBridge(bridge, "startPresentation", { id, mode }),
    endPresentation: (id) => invokeInternalBridge(bridge, "endPresentation", { id }),
    openShowLink: (url) => invokeInternalBridge(bridge, "openShowLink", { url }),
    onPresentationStop: bridge.listeners.presentationStop.add,
    requestDisplayCaptureGrant: (kinds) => invokeInternalBridge(bridge, "requestDisplayCaptureGrant", { kinds }),
    captureDisplay: (grant) => invokeInternalBridge(bridge, "captureDisplay", { grant }),
    recordDisplay: (grant) => invokeInternalBridge(bridge, "recordDisplay", { grant }),
    stopDisplayRecording: () => dispatchInternalSend(bridge, "stopDisplayRecording", {}),

    ...createRelays(bridge),

    openResourceIngress: (manifest) => openResourceIngress(bridge, manifest),
    async commitExportImages(request) {
      const fields = checked(streamedImages, request, "The streamed image export request is invalid");
      return invokePublicApi(bridge, "exportImages", [fields]);
    },
    async commitExportPdf(request) {
      checked(streamedPdf, request, "The streamed PDF export request is invalid");
      return invokePublicApi(bridge, "exportPdf", [request]);
    },
    async commitPrint(request) {
      checked(streamedPages, request, "The streamed print request is invalid");
      return invokePublicApi(bridge, "printSlides", [request]);
    },
    openExported: (path, how) => invokeInternalBridge(bridge, "openExported", { path, how }),
    saveEarlierVersion: () => invokeInternalBridge(bridge, "saveEarlierVersion", {}),
    openInstead: (what) => dispatchInternalSend(bridge, "openInstead", { what }),
  };
}

/**
 * The main process has a slide painted by the page, for an agent to look at. Returns the function by which the page
 * registers its handler.
 */
function serveSnapshots({ line }: Bridge) {
  const handler = new HandlerSlot<SnapshotSlideHandler>("Snapshot slide");

  async function paint(slide: RenderSlide): Promise<object> {
    if (!handler.current) return { error: "editor window is not open" };
    try {
      return snapshot.safeParse(await handler.current(slide)).data ?? { error: FAILED };
    } catch (error) {
      return { error: errorMessage(error) || FAILED };
    }
  }

  line.on(SLIDES_CHANNELS.snapshotRequest, async (message) => {
    const request = snapshotRequest.safeParse(message).data;
    if (!request) return;
    line.host.send(SLIDES_CHANNELS.snapshotResult, { requestId: request.requestId, ...(await paint(request.slide)) });
  });
  return handler.set;
}
