/**
 * Handles the control messages, by which a view opens or resumes its document, reads it, reports its visible area, and
 * closes it.
 */
import {
  type AccessCloseResult,
  accepts,
  type BindingIdentity,
  SLIDES_CONTROL_CHANNELS as CHANNELS,
  failure,
  type NativeOpenResult,
  parseBeginClose,
  parseContinueClose,
  parseEmpty,
  parseHandle,
  parseOpen,
  parseQuery,
  parseResolveClose,
  parseViewPatch,
  type RenderSlide,
  renderSlideWireSchemaV1,
  type SlidesIpcResult,
  type SlidesQueryResult,
} from "../../../../pptx-runtime/contract/index.ts";
import { ended, getOrCreate, MIB, sumOf } from "../../../../shared/index.ts";
import { editorActorId, type WebContentsEntry } from "../registry.ts";
import { reportDiagnostic } from "./errors.ts";
import { currentIdentity, requireBindingIdentity, requirePermission } from "./guards.ts";
import { payloadByteLength } from "./payloads.ts";
import { type Router, releaseBinding } from "./state.ts";

const MAX_QUERY_BYTES = 32 * MIB;
const MAX_SLIDES = 10_000;

/**
 * The sizes of slides in messages. A deck is read again after each change, but most of its slides are the same then.
 */
const wireBytes = new WeakMap<RenderSlide, number>();

/** The size of a slide in a message. Infinite if the slide is invalid. */
function wireBytesOf(slide: RenderSlide): number {
  const measure = () => (accepts(renderSlideWireSchemaV1, slide) ? payloadByteLength(slide) : Number.POSITIVE_INFINITY);
  return getOrCreate(wireBytes, slide, measure);
}

type Control = (router: Router, entry: WebContentsEntry, payload: unknown) => Promise<SlidesIpcResult>;

export const CONTROLS = new Map<string, Control>([
  [CHANNELS.open, open],
  [CHANNELS.resume, resume],
  [CHANNELS.query, query],
  [CHANNELS.updateView, updateView],
  [
    CHANNELS.beginClose,
    closeStep(parseBeginClose, "The close payload is invalid", ({ workspace }, { reason }, accessToken) =>
      workspace.beginCloseAccess(accessToken, reason),
    ),
  ],
  [
    CHANNELS.resolveClose,
    closeStep(parseResolveClose, "The close decision is invalid", ({ workspace }, { handle, decision }) =>
      workspace.resolveAccessClose(handle, decision),
    ),
  ],
  [
    CHANNELS.continueClose,
    closeStep(parseContinueClose, "The close continuation is invalid", ({ workspace }, { handle, action }) =>
      workspace.continueAccessClose(handle, action),
    ),
  ],
  [
    CHANNELS.cancelClose,
    closeStep(parseHandle, "The close cancellation is invalid", ({ workspace }, { handle }) =>
      workspace.cancelAccessClose(handle),
    ),
  ],
]);

async function open(router: Router, entry: WebContentsEntry, payload: unknown): Promise<SlidesIpcResult> {
  const { workspace, registry } = router;
  const { webContentsId } = entry;
  requirePermission(entry, "read");
  requirePermission(entry, "manage-views");
  const request = parseOpen(payload);
  if (!request) return failure("IPC_PAYLOAD_INVALID", "The open payload is invalid");
  const { fitWidthPx } = request;
  const path = registry.consumePathGrant(entry, request.pathGrant);
  const { accessToken } = await workspace.open(entry.actor, { path, fitWidthPx });

  let viewToken: string | undefined;
  try {
    ({ viewToken } = await workspace.attachView(accessToken, {
      viewId: editorActorId(webContentsId),
      fitWidthPx,
      sink: (event) => router.sendEvent(webContentsId, event),
    }));
    // If the window was closed while its file was being read, the file must be closed, or it would stay locked.
    if (registry.getForHost(webContentsId) !== entry) throw new Error("The view went while its document opened");
    registry.bindAccess(entry, accessToken);
    registry.bindView(entry, viewToken);
  } catch (error) {
    reportDiagnostic(router, "open-bind-failed", { webContentsId, viewAttached: viewToken !== undefined }, error);
    if (viewToken !== undefined) await ended(workspace.detachView(viewToken));
    if (registry.getForHost(webContentsId) === entry) registry.revoke(webContentsId);
    await ended(closeProvisionalAccess(router, accessToken));
    return failure("IPC_INTERNAL_CONTRACT", "The workspace could not bind the renderer view");
  }
  return opened(router, entry);
}

async function closeProvisionalAccess({ workspace }: Router, accessToken: string): Promise<void> {
  const status = await workspace.beginCloseAccess(accessToken, "window-create-failed");
  if (status.status !== "closed") await workspace.cancelAccessClose(status.handle);
}

/** Connects a view that the host has bound itself: a view that was rebuilt after a crash, or an audience. */
async function resume(router: Router, entry: WebContentsEntry, payload: unknown): Promise<SlidesIpcResult> {
  requirePermission(entry, "read");
  router.registry.requireView(entry);
  if (!parseEmpty(payload)) return failure("IPC_PAYLOAD_INVALID", "The resume payload must be empty");
  // The page hasn't received anything that was sent before it had loaded.
  router.pictures.forget(entry.webContentsId);
  return opened(router, entry);
}

function opened(router: Router, entry: WebContentsEntry): SlidesIpcResult<NativeOpenResult> {
  const { slideCount, revision, stateId } = router.workspace.documentMetrics(router.registry.requireAccess(entry));
  return { ok: true, value: { ...currentIdentity(router, entry), slideCount, revision, stateId } };
}

async function query(router: Router, entry: WebContentsEntry, payload: unknown): Promise<SlidesIpcResult> {
  const { workspace, registry, pictures } = router;
  requirePermission(entry, "read");
  const asked = parseQuery(payload);
  if (!asked) return failure("IPC_PAYLOAD_INVALID", "The query payload is invalid");
  requireBindingIdentity(router, entry, asked);
  const accessToken = registry.requireAccess(entry);
  const indexOf = (slideId: string) => workspace.presentDeck(accessToken).slideIds.indexOf(slideId);
  const result = await workspace.query(
    accessToken,
    "slideId" in asked ? { kind: "slide", slideIndex: indexOf(asked.slideId) } : asked,
  );
  const answer = (value: SlidesQueryResult): SlidesIpcResult => ({ ok: true, value });
  if (result.kind === "document-status") {
    return answer({ ...result, history: workspace.queryHistoryAvailability(accessToken) });
  }
  const sent = (slide: RenderSlide) => pictures.slideByReference(entry.webContentsId, slide);
  const value =
    result.kind === "slide" ? { ...result, slide: sent(result.slide) } : { ...result, slides: result.slides.map(sent) };
  const slides = value.kind === "slide" ? [value.slide] : value.slides;
  const isValid = slides.length <= MAX_SLIDES && sumOf(slides.map(wireBytesOf)) <= MAX_QUERY_BYTES;
  return isValid
    ? { ok: true, value: pictures.listByNumber(entry.webContentsId, value) }
    : failure("IPC_INTERNAL_CONTRACT", "The workspace returned an invalid query result");
}

async function updateView(router: Router, entry: WebContentsEntry, payload: unknown): Promise<SlidesIpcResult> {
  requirePermission(entry, "manage-views");
  const request = parseViewPatch(payload);
  if (!request) return failure("IPC_PAYLOAD_INVALID", "The view patch is invalid");
  const { documentId, bindingGeneration, ...patch } = request;
  requireBindingIdentity(router, entry, { documentId, bindingGeneration });
  await router.workspace.updateView(router.registry.requireView(entry), patch);
  return { ok: true, value: { status: "updated" } };
}

/** Runs a step of a close. Once its access is closed, a view can't send anything else. */
function closeStep<Request extends BindingIdentity>(
  parse: (payload: unknown) => Request | undefined,
  refusal: string,
  step: (router: Router, request: Request, accessToken: string) => Promise<AccessCloseResult>,
): Control {
  return async (router, entry, payload) => {
    const request = parse(payload);
    if (!request) return failure("IPC_PAYLOAD_INVALID", refusal);
    requireBindingIdentity(router, entry, request);
    const accessToken = router.registry.requireAccess(entry);
    const value = await step(router, request, accessToken);
    if (value.status === "closed") {
      releaseBinding(router, entry.webContentsId, accessToken);
      router.registry.revoke(entry.webContentsId);
    }
    return { ok: true, value };
  };
}
