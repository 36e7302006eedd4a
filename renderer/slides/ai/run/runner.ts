/** Runs the model's turns, each from its request to its end. Those of the queue run one after the other. */
import { AgentLoop, type RunResult } from "../../../../ai-core/index.ts";
import type { ChatMessage } from "../../../../pptx-runtime/contract/index.ts";
import { errorMessage } from "../../../../shared/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import { allNodes, api, editor, isShape, projects, settle } from "../../editor/index.ts";
import { isPicture, readPicture } from "../attachments.ts";
import { lastingId, scopedNodes, slideIndexOf } from "../scope.ts";
import { hasModel } from "../settings/own-model.ts";
import { cloudAccess, NO_CLOUD } from "../settings/settings.ts";
import { openSettings } from "../settings/settings-dialog.tsx";
import { type AiRequest, type Attachment, type ShownMessage, updateMessage, useAi } from "../store.ts";
import type { ToolContext } from "../tools/tool.ts";
import { createSkill, summaryOf } from "./skill.ts";
import { explainFailure, transport } from "./transport.ts";
import { doneQueueKeys, storedMessages, type Turn } from "./turn.ts";

const t = defineMessages({
  aiStoppedNote: ["已停止。", "Stopped."],
  aiNoResponse: ["模型没有给出回复。", "The model gave no answer."],
  cutOff: ["回复达到长度上限，未能写完。", "The answer reached its length limit and is incomplete."],
  turnLimit: [
    "已达到单次请求的步数上限，可发送“继续”。",
    "This request has used all its steps. Send “continue” to go on.",
  ],
  gone: ["这条请求所针对的对象已不存在。", "The objects that this request is about are gone."],
});

const MAX_TOOL_TURNS = 40;
/**
 * The size in bytes with which a picture counts towards the limit of the chat. Its real size would exceed that at once.
 */
const PICTURE_WEIGHT = 6000;
/** How often streamed text is shown. A model sends a few characters at a time, and each time all text is parsed. */
const TEXT_INTERVAL_MS = 80;
const FAILED = "Request failed: ";
/** Splits a stored answer that has failed into what the model had said and the error. */
const STORED_FAILURE = new RegExp(`^(?:([^]*)\\n\\n)?${FAILED}([^]*)$`);

let running: ToolContext | undefined;
let waiting: AiRequest[] = [];
/** The attachments of all requests in this chat, since later requests refer to them too. */
let files: Attachment[] = [];

function show(changes: Partial<ShownMessage>): void {
  if (running) updateMessage(running.turn.assistantMessageId, changes);
}

let isTextDue = false;

function showStreamed(text: string): void {
  if (running) running.turn.streamed = text;
  if (isTextDue) return;
  isTextDue = true;
  setTimeout(() => {
    isTextDue = false;
    if (running) show({ text: running.turn.streamed, isWaiting: false });
  }, TEXT_INTERVAL_MS);
}

const loop = new AgentLoop({
  skill: createSkill(() => running),
  transport,
  maxTurns: MAX_TOOL_TURNS,
  mediaHistory: { logicalBytes: () => PICTURE_WEIGHT },
  toolImages: true,
  events: {
    onWaiting: () => show({ isWaiting: true }),
    onText: showStreamed,
    onToolStart: (call) => show({ activity: summaryOf(call), isWaiting: false }),
    onToolExecuted({ call, execution: { isError } }) {
      const tools = running?.turn.tools ?? [];
      tools.push({ name: call.name, summary: summaryOf(call), ...(isError && { isError }) });
      show({ tools: [...tools], activity: undefined });
    },
    onDone: finishAiTurn,
    onError: failAiTurn,
  },
});

/** Starts the requests. Returns false if a turn is running, or if there is no model. */
export async function runRequests(requests: readonly AiRequest[]): Promise<boolean> {
  if (useAi.getState().busy || !(await hasModel()) || useAi.getState().busy) return false;
  waiting = [...requests];
  runNext();
  return true;
}

export function stopRun(): void {
  if (loop.busy) loop.cancel();
  else finishAiTurn({ text: "", cancelled: true, turnLimit: false });
}

/** Drops whatever is running, and starts the model anew with this transcript. */
export function restartWith(messages: readonly ChatMessage[]): void {
  loop.reset();
  running = undefined;
  waiting = [];
  files = [];
  loop.restore(messages.map(({ role, text }) => ({ role, text })));
  useAi.setState({ messages: messages.map(shownAgain), busy: false });
}

function shownAgain(message: ChatMessage): ShownMessage {
  const [, said = "", error] = (message.role === "assistant" && STORED_FAILURE.exec(message.text)) || [];
  return error === undefined ? message : { ...message, text: said, error };
}

function runNext(): void {
  const request = running ? undefined : waiting.shift();
  if (request) void runTurn(newTurn(request));
}

function newTurn(request: AiRequest): Turn {
  const { instruction, displayText = instruction, attachments = [], selection, scope, items } = request;
  const state = editor.getState();
  const about = scope ?? selection?.elements;
  const place = about ? slideIndexOf(about, state.slides) : -1;
  const slideIndex = place < 0 && !scope ? state.current : place;
  const slide = state.slides[slideIndex];
  const targets = about ? allNodes(scopedNodes(about, slide)) : [];
  return {
    request,
    userText: displayText,
    userMessageId: `message:${crypto.randomUUID()}`,
    assistantMessageId: `message:${crypto.randomUUID()}`,
    attachments,
    scope,
    slideIndex,
    watchedSlide: state.slides[state.current]?.slideId,
    textTargetIds: targets.filter(isShape).map((node) => node.sourceId),
    queueItems: items
      ?.map((item) => ({ key: item.key, targetIds: scopedNodes(item.scope, slide).map(lastingId) }))
      .filter(({ targetIds }) => targetIds.length > 0),
    startedAt: Date.now(),
    streamed: "",
    tools: [],
    mutatedIds: new Set(),
    companionIds: new Set(),
    foundSlides: new Map(),
  };
}

async function runTurn(turn: Turn): Promise<void> {
  const { attachments, scope } = turn;
  files = [...new Set([...files, ...attachments])];
  running = { turn, files, cloud: NO_CLOUD };
  const asked: ShownMessage = { messageId: turn.userMessageId, role: "user", text: turn.userText, attachments };
  const answer: ShownMessage = { messageId: turn.assistantMessageId, role: "assistant", text: "", streaming: true };
  useAi.setState(({ messages }) => ({ messages: [...messages, asked, answer], busy: true }));
  try {
    if (scope && scopedNodes(scope, editor.getState().slides[turn.slideIndex]).length === 0) throw new Error(t.gone());
    const pictures = Promise.all(attachments.filter(isPicture).map(readPicture));
    const [images, cloud] = await Promise.all([pictures, cloudAccess(), settle()]);
    if (running?.turn !== turn) return;
    running = { ...running, cloud };
    loop.run(turn.request.instruction, images);
  } catch (error) {
    if (running?.turn === turn) failAiTurn(errorMessage(error));
  }
}

function finishAiTurn(result: RunResult): void {
  const { text, cancelled } = result;
  const turn = running?.turn;
  if (!turn) return;
  const finalText = text || (cancelled ? t.aiStoppedNote() : t.aiNoResponse());
  const done = doneQueueKeys(turn);
  useAi.setState(({ queue }) => ({ queue: queue.filter(({ key }) => !done.includes(key)) }));
  if (cancelled) {
    waiting = [];
    logFailure(turn, "stopped");
  }
  endTurn(turn, finalText, { text: finalText, notice: noticeOf(result), retry: widened(turn) });
}

/** The same request without its limit. It is offered after a turn that the limit kept from changing anything. */
function widened({ request, scope, queueItems, mutatedIds }: Turn): AiRequest | undefined {
  return scope && !queueItems && mutatedIds.size === 0 ? { ...request, scope: undefined } : undefined;
}

function noticeOf({ text, cancelled, truncated, turnLimit }: RunResult): string | undefined {
  if (cancelled) return text ? t.aiStoppedNote() : undefined;
  if (turnLimit) return t.turnLimit();
  return truncated && t.cutOff();
}

/** Logs a failure, only for later diagnosis. */
function logFailure(turn: Turn, kind: "error" | "stopped", error?: string): void {
  const { userText: instruction, streamed, startedAt } = turn;
  const tools = turn.tools.map(({ name }) => name);
  const durationMs = Math.max(0, Date.now() - startedAt);
  api.aiLogRunFailure({ kind, instruction, streamed, error, tools, durationMs }).catch(() => {});
}

function failAiTurn(error: string): void {
  const turn = running?.turn;
  if (!turn) return;
  const failure = explainFailure(error, useAi.getState().usesConversationModel);
  logFailure(turn, "error", error);
  const retry = turn.queueItems ? undefined : turn.request;
  const said = turn.streamed.trim();
  endTurn(turn, `${said && `${said}\n\n`}${FAILED}${failure.error}`, { text: said, ...failure, retry });
  if (failure.needsSettings && waiting.length === 0) void openSettings();
}

function endTurn(turn: Turn, finalText: string, shown: Partial<ShownMessage>): void {
  show({ ...shown, streaming: false, activity: undefined, checkpoint: turn.checkpoint ?? undefined });
  persistFinishedTurn(turn, finalText);
  running = undefined;
  useAi.setState({ busy: false });
  queueMicrotask(runNext);
}

/** Stores a turn. If that fails, the turn still stays on the screen. */
function persistFinishedTurn(turn: Turn, finalText: string): void {
  const { chat } = useAi.getState();
  if (!chat || !turn.userText || !finalText) return;
  projects.appendChat({ chatId: chat.chatId, messages: storedMessages(turn, finalText) }).catch(() => {});
}
