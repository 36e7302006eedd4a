/** Connects a bridge script with the real router, API service and workspace, and the smallest possible host. */
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { onTestFinished, vi } from "vitest";
import * as ipc from "../../../main/slides/ipc/index.ts";
import {
  checkInternalCall,
  formatSlidesStartArguments,
  type InternalCall,
  NATIVE_SLIDES_API_EVENT_CHANNEL,
  NATIVE_SLIDES_CHANNELS,
  NATIVE_SLIDES_EVENT_CHANNEL,
  PHASE3_RUNTIME_CAPABILITIES,
  parsePptxInternalInvokeEnvelope,
  parsePptxInternalSendEnvelope,
  type RenderSlide,
  SLIDES_CHANNELS,
  SLIDES_CONTROL_CHANNELS,
} from "../../../pptx-runtime/contract/index.ts";
import { createMediaResolver } from "../../../pptx-runtime/host-services/media/media-resolver.ts";
import { type SlidesApiPlatform, SlidesApiService } from "../../../pptx-runtime/page-service/index.ts";
import { HeuristicMetrics } from "../../../pptx-runtime/render/index.ts";
import type { WorkspaceEvent } from "../../../pptx-runtime/workspace/index.ts";
import { deckWithEdges, edgesShown, FIT_WIDTH, move, person } from "../../../pptx-runtime/workspace/testing/edits.ts";
import { testHost } from "../../../pptx-runtime/workspace/testing/test-workspace.ts";
import { connect } from "../connect.ts";
import { testLine } from "./test-line.ts";

const ID = 7;

export function eventually<Value>(check: () => Value | Promise<Value>): Promise<Value> {
  return vi.waitFor(check, { timeout: 60_000, interval: 5 });
}

/** Puts the first shape of a slide at this left edge. */
export function frameAt(slideIndex: number, xPx: number) {
  return { slideIndex, sourceId: "e_2", xPx, yPx: 0, wPx: 96, hPx: 96, rotationDeg: 0, fitWidthPx: FIT_WIDTH };
}

interface Options {
  readonly deck?: Uint8Array;
  readonly role?: "editor" | "audience";
  /** The host has opened the document and made one edit, as before a crash. */
  readonly resume?: boolean;
}

/** By default, the pages of the deck have the edges 10, 20 and 30. */
export async function testView({ deck = deckWithEdges(10, 20, 30), role = "editor", resume = false }: Options = {}) {
  const renderResources = { ready: async () => {}, metrics: () => new HeuristicMetrics(), media: createMediaResolver };
  const { workspace, folder, put } = testHost({ renderResources });
  const path = await put("deck.pptx", deck);
  const frameUrl = pathToFileURL(await put("page/index.html", Uint8Array.of())).href;
  const locationPolicy = ipc.RendererLocationPolicy.packaged({ rootPath: join(folder, "page"), entryUrl: frameUrl });
  const sender = { webContentsId: ID, frameUrl };

  const registry = new ipc.WebContentsRegistry();
  const pathGrant = resume ? undefined : ipc.newPathGrant(path);
  const viewEpoch = ipc.newViewEpoch();
  const entry = registry.register({ webContentsId: ID, viewEpoch, locationPolicy, actor: person(), role, pathGrant });
  const stamp = ipc.contractStamp(entry);
  const token = () => registry.requireAccess(entry);
  const binding = () => {
    const { documentId, revision, stateId } = workspace.documentMetrics(token());
    return { documentId, revision, stateId, bindingGeneration: registry.requireBindingGeneration(entry) };
  };

  const lost = { events: 0 };
  /** A promise for which all events wait. They then arrive in order. */
  const delayed: { until?: Promise<unknown> } = {};
  const sendEvent = async (event: WorkspaceEvent) => {
    if (delayed.until) await delayed.until;
    if (lost.events > 0) lost.events -= 1;
    else line.toPage(NATIVE_SLIDES_EVENT_CHANNEL, { ...stamp, bindingGeneration: entry.bindingGeneration, event });
  };
  const platform = { invoke: vi.fn<SlidesApiPlatform["invoke"]>(async () => ({ handled: false })) };
  const diagnostics: string[] = [];
  const pictures = new ipc.ViewPictures((_id, message) => line.toPage(SLIDES_CHANNELS.pictures, message));
  const router = new ipc.NativeSlidesIpcRouter({
    workspace,
    registry,
    pictures,
    publicApi: new SlidesApiService({ workspace, platform }),
    sendEvent: (_id, event) => sendEvent(event),
    diagnostic: (message) => diagnostics.push(message),
  });
  const measureVolume = async () => ({ bavail: 1e9, blocks: 1e9, bsize: 4096 });
  const broker = new ipc.PptxResourceStreamBroker({ spoolRoot: join(folder, "spool"), measureVolume });
  onTestFinished(() => broker.dispose());
  const flushForExport = vi.fn(async () => {});
  const ports = ipc.createResourcePorts({
    workspace,
    registry,
    pictures,
    broker,
    isEditor: () => true,
    flushForExport,
  });
  const owner = () => ipc.streamOwner({ workspace, registry }, entry);

  const sequences = { api: 0, internal: 0 };
  const sendApiEvent = (name: string, ...args: unknown[]) =>
    line.toPage(NATIVE_SLIDES_API_EVENT_CHANNEL, {
      ...stamp,
      ...binding(),
      eventSequence: ++sequences.api,
      name,
      args,
    });
  const sendInternalEvent = (method: string, event: object) =>
    line.toPage(SLIDES_CHANNELS.internalEvent, { ...stamp, eventSequence: ++sequences.internal, method, event });
  const sendBootstrap = () => {
    const rest = { role, aiSettingsRevision: 4, capabilities: PHASE3_RUNTIME_CAPABILITIES };
    line.toPage(SLIDES_CHANNELS.bootstrap, { ...stamp, ...binding(), ...rest });
  };

  async function invokeInternal(payload: unknown) {
    const envelope = parsePptxInternalInvokeEnvelope(payload, stamp);
    const call = envelope && checkInternalCall("invoke", role, envelope);
    if (typeof call !== "object") throw new Error(`Refused: ${call}`);
    return { ...stamp, requestId: envelope?.requestId, value: await answer(call) };
  }

  async function answer({ method, request }: InternalCall<"invoke">) {
    const viewToken = registry.requireView(entry);
    if (method === "commitIngress") return { token: broker.commitIngress(request.token, owner(), request.hashes) };
    if (method === "registerPublicPathAlias") return { grant: "path-grant:1", expiresAt: 0 };
    if (method === "consumePathAlias") return { consumed: true };
    if (method === "discardGesture") return workspace.cancelGesture(viewToken, request.gestureId);
    if (method === "commitGesture") await workspace.commitGesture(viewToken, request.commands[0], request.gestureId);
    if (method === "applyRendererFlush") await workspace.applyRendererFlush(request.handle, { ...request, viewToken });
    return { ...binding(), receipt: "receipt:1" };
  }

  const sends: InternalCall<"send">[] = [];
  function takeSend(payload: unknown) {
    const envelope = parsePptxInternalSendEnvelope(payload, stamp);
    const call = envelope && checkInternalCall("send", role, envelope);
    if (typeof call !== "object") throw new Error(`Refused: ${call}`);
    sends.push(call);
    if (call.method === "ackEgressChunk") broker.ackEgress(ID, call.request.token, call.request.sequence);
    if (call.method === "abortIngress") void broker.abortIngress(call.request.token, owner()).catch(() => {});
    if (call.method === "requestResync") sendApiEvent("onDeckChanged", { slides: [] });
  }

  /** Answers requests of the AI panel. */
  const panel = vi.fn<(channel: string, ...args: unknown[]) => unknown>();
  const line = testLine(
    {
      async invoke(channel, ...args) {
        if (channel === SLIDES_CHANNELS.internalInvoke) return invokeInternal(args[0]);
        if (!NATIVE_SLIDES_CHANNELS.includes(channel)) return panel(channel, ...args);
        const result = await router.invoke(channel, sender, args[0]);
        const isOpening = channel === SLIDES_CONTROL_CHANNELS.open || channel === SLIDES_CONTROL_CHANNELS.resume;
        if (isOpening && result.ok) sendBootstrap();
        return result;
      },
      send: (channel, payload) =>
        channel === SLIDES_CHANNELS.internalSend ? takeSend(payload) : panel(channel, payload),
      port: (channel, port, message) =>
        (channel === SLIDES_CHANNELS.resourceIngress ? ports.ingress : ports.egress)(sender, port, message),
    },
    formatSlidesStartArguments({ ...stamp, openGrant: pathGrant?.token, autoSave: true }),
  );

  async function attach(file: string) {
    const { accessToken } = await workspace.open(person(), { path: file, fitWidthPx: FIT_WIDTH });
    const { viewToken } = await workspace.attachView(accessToken, { fitWidthPx: FIT_WIDTH, sink: sendEvent });
    return { accessToken, viewToken };
  }

  /** An edit that does not come from the page. */
  const editElsewhere = (slide: number, x: number) =>
    workspace.mutate(token(), { command: move(slide, x), expectedRevision: () => binding().revision });

  const moveElsewhere = (slide: number, to: number) =>
    workspace.mutate(token(), {
      command: { op: "moveSlide", target: { slide }, to },
      expectedRevision: () => binding().revision,
    });

  if (resume) {
    const { accessToken, viewToken } = await attach(path);
    registry.bindAccess(entry, accessToken);
    registry.bindView(entry, viewToken);
    await editElsewhere(0, 11);
    // The page hasn't loaded yet, so it doesn't get these events.
    await eventually(() => line.traffic[2] ?? Promise.reject());
    await new Promise(setImmediate);
  }

  const { slidesApi: api, slidesRuntime: runtime, ...rest } = connect(line.host).globals;
  await api.open({ fitWidthPx: FIT_WIDTH });
  await runtime.getRuntimeBootstrap();

  /** The slides that a page which follows the events would show. */
  let screen: readonly RenderSlide[] = [];
  const show = (slides: readonly RenderSlide[]) => {
    screen = slides;
    // A test that keeps slides gets numbers for them, and shows the completed lists itself.
    if (slides.every(({ slideId }) => slideId)) runtime.showSlides(slides.map(({ slideId = "" }) => slideId));
  };
  show(workspace.querySnapshot(token()).slides);
  api.onDeckChanged(({ slides }) => show(slides));
  api.onSlideChanged(({ slideIndex, slide }) => {
    screen = screen.with(slideIndex, slide);
  });

  return {
    api,
    runtime,
    ...rest,
    line,
    router,
    registry,
    entry,
    sender,
    stamp,
    workspace,
    broker,
    platform,
    panel,
    folder,
    diagnostics,
    sends,
    lost,
    delayed,
    flushForExport,
    owner,
    token,
    binding,
    editElsewhere,
    moveElsewhere,
    sendApiEvent,
    sendInternalEvent,
    inDocument: () => edgesShown(workspace.querySnapshot(token())),
    onScreen: () => screen.map(({ nodes }) => Math.round(nodes[0]?.box.x ?? -1)),
    sent: (method: string) => sends.filter((call) => call.method === method).map(({ request }) => request),
    async switchTo(bytes: Uint8Array) {
      const next = await attach(await put("other.pptx", bytes));
      router.releaseBinding(ID, token());
      registry.replaceBinding(entry, token(), next.accessToken, next.viewToken);
      sequences.api = 0;
      sendBootstrap();
    },
    async beginFlush(reason: string) {
      const { token: handle, expectedRevision } = await workspace.beginRendererFlush(
        registry.requireView(entry),
        reason,
      );
      sendInternalEvent("beginRendererFlush", { handle, reason, expectedRevision });
      return handle;
    },
  };
}
