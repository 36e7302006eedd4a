/** The way to the model, through the main process, and its failures in the person's language. */
import { type AgentMessage, createIpcTransport } from "../../../../ai-core/index.ts";
import { MIB, sumOf } from "../../../../shared/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import { api } from "../../editor/index.ts";
import { defaultSettings } from "../settings/settings.ts";

const t = defineMessages({
  unknown: ["请求失败，原因不明。", "The request failed for an unknown reason."],
  timeout: ["模型长时间没有响应。", "The model did not answer in time."],
  credits: ["账户额度不足。", "The account has run out of credits."],
  network: ["无法连接到模型服务，请检查网络。", "The model's service can't be reached. Check the network."],
  changed: ["AI 设置已更改，本次请求已结束。", "The AI settings have changed, which ended this request."],
  refused: [
    "模型服务拒绝了密钥（HTTP {status}），请检查 AI 设置。",
    "The key was refused (HTTP {status}). Check the AI settings.",
  ],
  failed: ["模型服务返回了错误（HTTP {status}）。", "The model's service answered with an error (HTTP {status})."],
  tooOften: [
    "请求过于频繁，或额度已用完（HTTP 429），请稍后再试。",
    "Too many requests, or the quota is used up (HTTP 429). Try again later.",
  ],
  notFound: [
    "找不到这个模型（HTTP 404），请检查模型名称和接口地址。",
    "The model was not found (HTTP 404). Check its name and the address.",
  ],
  notPublic: [
    "接口地址无法访问，或指向本机、内网。请填写公网的 HTTPS 地址。",
    "The address can't be found, or lies on this device or a private network. Enter a public HTTPS address.",
  ],
  unusable: [
    "模型连续给出无法使用的操作，请重试或把要求拆小。",
    "The model kept giving unusable instructions. Try again, or ask for less at once.",
  ],
  empty: ["模型没有返回任何内容。", "The model sent nothing."],
  crowded: ["已有四个 AI 请求在进行，请稍后再试。", "Four AI requests are running already. Try again later."],
  notSetUp: ["还没有可用的模型，请先完成 AI 设置。", "No model is set up yet. Complete the AI settings first."],
});

/** A whole request may take 8 MiB. */
const MAX_PICTURE_TEXT = 7 * MIB;

export const NOT_SET_UP =
  /^(?:No API key configured|Sign in to Brellow|No AI model is configured|The selected AI provider)/;

/** The first that matches. What a pattern captures is an HTTP status. */
// biome-ignore format: a table
const FAILURES: readonly [pattern: RegExp, text: (values: { status: string }) => string, needsSettings?: true][] = [
  [/^The selected AI provider endpoint is not public/, () => t.notPublic(), true],
  [NOT_SET_UP, () => t.notSetUp(), true],
  [/^AI provider returned HTTP (401|403)$/, t.refused, true],
  [/^AI provider returned HTTP 402$/, () => t.credits()],
  [/^AI provider returned HTTP 404$/, () => t.notFound(), true],
  [/^AI provider returned HTTP 429$/, () => t.tooOften()],
  [/^AI provider returned HTTP (\d+)$/, t.failed],
  [/^(?:AI_SETTINGS_CHANGED|AI settings revision)/, () => t.changed()],
  [/^Tool input was unusable/, () => t.unusable()],
  [/\(empty stream\)$/, () => t.empty()],
  [/^The workspace already has four/, () => t.crowded()],
];

export function explainFailure(error: string): { error: string; needsSettings: boolean } {
  for (const [pattern, text, needsSettings = false] of FAILURES) {
    const match = pattern.exec(error);
    if (match) return { error: text({ status: match[1] ?? "" }), needsSettings };
  }
  return { error, needsSettings: false };
}

/** The oldest pictures give way, or one large picture too many would fail every later request of the chat. */
function withinPictureBudget(messages: readonly AgentMessage[]): AgentMessage[] {
  let room = MAX_PICTURE_TEXT;
  const fitted = messages.toReversed().map((message): AgentMessage => {
    if (message.role !== "user" || !message.images) return message;
    room -= sumOf(message.images.map(({ base64 }) => base64.length));
    return room >= 0 ? message : { role: "user", text: `${message.text}\n(Its pictures are no longer shown.)` };
  });
  return fitted.reverse();
}

export const transport = createIpcTransport({
  start: (request) => api.aiStream({ ...request, messages: withinPictureBudget(request.messages) }),
  // A stream that can't be cancelled has ended already.
  cancel: (requestId) => void api.aiStreamCancel(requestId).catch(() => {}),
  onStream: (listener) => api.onAiStream(listener),
  // The main process goes by the stored settings; a request only has to carry well-formed ones.
  getSettings: defaultSettings,
  unknownErrorText: t.unknown,
  timeoutErrorText: t.timeout,
  creditsErrorText: t.credits,
  networkErrorText: t.network,
});
