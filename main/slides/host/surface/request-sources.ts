/**
 * Passes the person's requests from an editor to the conversation beside it. A request must belong to the binding that
 * the editor shows, and follow a real input. Its subject is determined here, and not taken from the page. Every refusal
 * is shown to the person.
 */
import { z } from "zod";
import { compact, isRecord, orElse } from "../../../../shared/index.ts";
import { isPptxTranslationRequest, type PptxTranslationRequest } from "../../../../shared/slide-translation/index.ts";
import {
  aiPresetRequestSchema,
  editInstruction,
  type TranslationSelection,
} from "../../../../shared/surfaces/index.ts";
import type { HostedEditorIdentity } from "../../../editor-surface/index.ts";
import type { RouterEvent } from "../../ipc/index.ts";
import type { SlidesHost } from "../state/host.ts";
import { findHosted, type HostedEditor } from "../state/hosted.ts";

const binding = z.strictObject({
  documentId: z.string(),
  bindingGeneration: z.number(),
  viewEpoch: z.string(),
  requestId: z.uuidv4(),
});
const selectionEdit = binding.extend({ instruction: editInstruction });
/** A request to the conversation, with the text that the person has typed meanwhile. */
const assistant = binding.extend({ instruction: editInstruction.optional() });
const preset = binding.extend(aiPresetRequestSchema.shape);

const MAX_VIEW_LENGTH = 2000;

interface Refusals {
  readonly unbound: string;
  readonly unasked: string;
}

const FOR_FACT_CHECK: Refusals = {
  unbound: "文稿尚未就绪或绑定已变化，请重新打开后重试",
  unasked: "请在当前文稿中点击事实核查按钮",
};
const FOR_ASSISTANT: Refusals = { ...FOR_FACT_CHECK, unasked: "请在当前文稿中点击 AI 助手按钮" };
const FOR_PRESET: Refusals = {
  unbound: "The PPT AI preset binding is invalid",
  unasked: "Please retry the translation from the current presentation",
};

export function resolveFactCheckSource(host: SlidesHost, sender: RouterEvent, payload: unknown) {
  return admit(host, sender, binding.safeParse(payload).data, FOR_FACT_CHECK).source;
}

export function resolveSelectionEditSource(host: SlidesHost, sender: RouterEvent, payload: unknown) {
  if (!isRecord(payload) || !editInstruction.safeParse(payload.instruction).success) {
    throw new Error("请输入有效的编辑指令（最多 2000 字）");
  }
  const { source, request, viewToken } = admit(host, sender, selectionEdit.safeParse(payload).data, FOR_FACT_CHECK);
  const { page: slideIndex, selectedIds } = host.workspace.inspectView(viewToken);
  if (selectedIds.length === 0) throw new Error("请先选择需要编辑的元素");
  const selectedRefs = host.workspace.selectionEditRefs(viewToken);
  return { ...source, edit: { instruction: request.instruction.trim(), slideIndex, selectedIds, selectedRefs } };
}

/** Finds the source of a request. Without a selection, the person means the whole deck. */
export function resolveAssistantSource(host: SlidesHost, sender: RouterEvent, payload: unknown) {
  const asked = assistant.safeParse(payload).data;
  // After the click, the editor loses the focus, so the keys that follow aren't recorded as its inputs.
  const isMore = asked?.instruction !== undefined;
  const inputs = isMore ? host.assistantPresses : host.trustedInput;
  const { source, request, viewToken } = admit(host, sender, asked, FOR_ASSISTANT, inputs);
  if (!isMore) host.assistantPresses.record(sender.webContentsId);
  const { page: slideIndex, selectedIds } = host.workspace.inspectView(viewToken);
  const selectedRefs = selectedIds.length > 0 ? host.workspace.selectionEditRefs(viewToken) : [];
  const selection = { slideIndex, selectedIds, selectedRefs };
  return { ...source, selection, ...compact({ typed: request.instruction }) };
}

export function resolveAiPresetSource(host: SlidesHost, sender: RouterEvent, payload: unknown) {
  const { source, request, accessToken } = admit(host, sender, preset.safeParse(payload).data, FOR_PRESET);
  const { prompt, slideIndex, translation } = request;
  const narrowed = translation && narrow(translation, host.workspace.querySnapshot(accessToken).slideIds);
  return { ...source, prompt, slideIndex, ...(narrowed && { translation: narrowed }) };
}

/** Limits a translation to the slides that the deck has now, in its order. */
function narrow(translation: PptxTranslationRequest, deck: readonly string[]): PptxTranslationRequest {
  const wanted = new Set(translation.scope === "deck" ? deck : translation.slideIds);
  const narrowed = { ...translation, slideIds: deck.filter((id) => wanted.has(id)) };
  if (narrowed.slideIds.length < wanted.size) throw new Error("所选页面已删除，请重新选择翻译范围");
  if (!isPptxTranslationRequest(narrowed)) throw new Error("请选择有效的翻译范围");
  return narrowed;
}

export function getTranslationSelection(
  host: SlidesHost,
  identity: HostedEditorIdentity,
): TranslationSelection | undefined {
  const shown = shownBinding(host, findHosted(host, identity));
  if (!shown) return undefined;
  const { documentId, slideIds } = host.workspace.querySnapshot(shown.accessToken);
  const { page, selectedSlideIds = [] } = host.workspace.inspectView(shown.viewToken);
  const currentSlideId = slideIds[page];
  if (currentSlideId === undefined) return undefined;
  const selected = new Set(selectedSlideIds.length > 0 ? selectedSlideIds : [currentSlideId]);
  return { documentId, currentSlideId, selectedSlideIds: slideIds.filter((id) => selected.has(id)) };
}

/** Describes what an editor shows for agents, with the ids that their tools know. */
export function describeView(host: SlidesHost, identity: HostedEditorIdentity): string | undefined {
  const selection = getTranslationSelection(host, identity);
  const viewToken = shownBinding(host, findHosted(host, identity))?.viewToken;
  if (!selection || !viewToken) return undefined;
  const { currentSlideId, selectedSlideIds } = selection;
  const { page } = host.workspace.inspectView(viewToken);
  const elements = orElse(() => host.workspace.selectionEditRefs(viewToken), []);
  return [
    `page ${page + 1} (slideId ${currentSlideId})`,
    selectedSlideIds.length > 1 && `with these pages selected: ${selectedSlideIds.join(", ")}`,
    elements.length > 0 && `with these elements selected: ${elements.map(({ toolId }) => toolId).join(", ")}`,
  ]
    .filter(Boolean)
    .join(", ")
    .slice(0, MAX_VIEW_LENGTH);
}

function admit<Request extends z.infer<typeof binding>>(
  host: SlidesHost,
  { webContentsId, frameUrl }: RouterEvent,
  request: Request | undefined,
  refusals: Refusals,
  inputs = host.trustedInput,
) {
  const shown = shownBinding(host, host.editors.get(webContentsId)?.hosted);
  const isBound = request?.viewEpoch === shown?.viewEpoch && request?.bindingGeneration === shown?.bindingGeneration;
  if (!request || !shown || !isBound || !host.locationPolicy.allowsMainFrame(frameUrl))
    throw new Error(refusals.unbound);
  const { documentId } = host.workspace.documentMetrics(shown.accessToken);
  if (request.documentId !== documentId || !inputs.consume(webContentsId)) throw new Error(refusals.unasked);
  return { ...shown, request, source: { identity: shown.identity, documentId, requestId: request.requestId } };
}

/** The binding that the page shows. Undefined until the page has confirmed its present document. */
function shownBinding({ registry }: SlidesHost, hosted: HostedEditor | undefined) {
  if (hosted?.rendererState !== "ready") return undefined;
  const { accessToken, viewToken, viewEpoch, bindingGeneration } = registry.getForHost(hosted.editor.id) ?? {};
  return accessToken && viewToken
    ? { identity: hosted.identity, accessToken, viewToken, viewEpoch, bindingGeneration }
    : undefined;
}
