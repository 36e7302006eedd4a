/** Sends requests to the model by way of the main process, and tells its failures in the person's language. */
import {
  type AgentImage,
  type AgentMessage,
  createIpcTransport,
  GOOD_CONTEXT,
  MIN_CONTEXT,
  type ModelFailure,
  modelFailureIn,
} from "../../../../ai-core/index.ts";
import { MIB, shortened, sumOf } from "../../../../shared/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import { api } from "../../editor/index.ts";
import { defaultSettings } from "../settings/settings.ts";

const t = defineMessages({
  unknown: ["请求失败，原因不明。", "The request failed for an unknown reason."],
  timeout: ["模型长时间没有响应。", "The model did not answer in time."],
  credits: ["账户额度不足。", "The account has run out of credits."],
  network: ["无法连接到模型服务，请检查网络。", "The model's service can't be reached. Check the network."],
  notRunning: [
    "模型服务拒绝连接。自己运行的模型，请先启动它的程序。",
    "The model's service takes no connections. If you run the model yourself, start its program first.",
  ],
  proxy: [
    "无法通过代理服务器连接模型服务，请在“设置”的“网络”中检查代理。",
    "The proxy gives no way to the model's service. Check it in the settings, under Network.",
  ],
  keyLost: [
    "会话的模型需要重新输入 API Key，请在“模型管理”中填写。",
    "The conversation's model needs its key again. Enter it under Manage models.",
  ],
  lent: ["会话的模型在“模型管理”中修改。", "Change the conversation's model under Manage models."],
  changed: ["AI 设置已更改，本次请求已结束。", "The AI settings have changed, which ended this request."],
  notPublic: [
    "接口地址无法访问，或指向本机、内网。请填写公网的 HTTPS 地址。",
    "The address can't be found, or lies on this device or a private network. Enter a public HTTPS address.",
  ],
  unusable: [
    "模型连续给出无法使用的操作，请重试或把要求拆小。",
    "The model kept giving unusable instructions. Try again, or ask for less at once.",
  ],
  crowded: ["已有四个 AI 请求在进行，请稍后再试。", "Four AI requests are running already. Try again later."],
  notSetUp: ["还没有可用的模型，请先完成 AI 设置。", "No model is set up yet. Complete the AI settings first."],
});

/** How much the pictures of a request may take. A whole request may take 8 MiB. */
const MAX_PICTURE_TEXT = 7 * MIB;

const NOT_SET_UP = /^(?:No API key configured|Sign in to Brellow|No AI model is configured|The selected AI provider)/;

/** Failures that don't come from the model itself. The first pattern that matches counts. */
const FAILURES: readonly [pattern: RegExp, text: () => string, needsSettings?: true][] = [
  [/^The selected AI provider endpoint is not public/, t.notPublic, true],
  [NOT_SET_UP, t.notSetUp, true],
  [/^(?:AI_SETTINGS_CHANGED|AI settings revision)/, t.changed],
  [/^Tool input was unusable/, t.unusable],
  [/^The workspace already has four/, t.crowded],
  // Requests to the conversation's model go through the backend. If it can't send one, it returns the reason.
  [/The network proxy/, t.proxy],
  [/key has not been kept/, t.keyLost],
  [/cannot be reached: ECONNREFUSED/, t.notRunning],
  [/The AI provider cannot be reached/, t.network],
];

const ANSWERS = defineMessages({
  MODEL_WEB_PAGE: [
    "接口地址返回了一个网页。请检查地址，并确认当前网络不需要先登录。",
    "A web page came in place of an answer. Check the address, and whether this network wants you to sign in first.",
  ],
  CONTEXT_TOO_LONG: [
    "内容超过了这个模型一次能处理的长度。请开始新对话，或换用上下文更长的模型；自己运行的，可以把上下文长度再调大一倍。",
    "This is more than the model can take at once. Begin a new chat, or choose a model with a longer context. If you run the model yourself, double its context.",
  ],
  CONTEXT_TOO_SMALL: [
    `模型的上下文长度太小。请在运行模型的程序中把它调到 ${GOOD_CONTEXT}（至少 ${MIN_CONTEXT}），重新加载模型后重试。`,
    `The model's context is too short. Raise it to ${GOOD_CONTEXT} (${MIN_CONTEXT} at least) in the program that runs the model, load the model again, and try again.`,
  ],
  CONTENT_REFUSED: [
    "模型服务拒绝了这次的内容，请调整后重试。",
    "The model's service won't answer this. Change the request.",
  ],
  MODEL_REGION: [
    "这个模型服务不支持当前网络所在的地区，请换一个模型。",
    "The model's service doesn't serve the region of this network. Choose another model.",
  ],
  MODEL_NOT_ENABLED: [
    "服务商账户还没有开通这个模型，请开通后重试，或换一个模型。",
    "The account has no access to this model yet. Get it at the provider, or choose another model.",
  ],
  MODEL_WITHOUT_TOOLS: [
    "这个模型不能调用工具，请换一个模型。",
    "This model can't use tools, which the panel needs. Choose another one.",
  ],
  MODEL_TOOLS_OFF: [
    "运行模型的程序没有打开工具调用。请加上它要求的启动参数后重试。",
    "The program that runs the model was started without tools. Start it with the option that it asks for.",
  ],
  MODEL_QUOTA: ["账户余额或额度不足。", "The account has run out of credit."],
  MODEL_UNAUTHORIZED: ["模型服务拒绝了密钥。", "The key was refused."],
  MODEL_NOT_FOUND: [
    "找不到这个模型，请检查模型名称和接口地址。",
    "The model was not found. Check its name and the address.",
  ],
  MODEL_RATE_LIMITED: ["请求过于频繁，请稍后再试。", "Too many requests. Try again later."],
  MODEL_REJECTED: ["模型服务不接受这次请求。", "The model's service refuses this request."],
  MODEL_LOADING: ["模型还在加载，请等它加载完再重试。", "The model is still being loaded. Try again once it is there."],
  MODEL_UNAVAILABLE: ["模型服务暂时不可用，请稍后再试。", "The model's service is unavailable. Try again later."],
  MODEL_SILENT: ["模型长时间没有响应。", "The model did not answer in time."],
  MODEL_CONNECTION_LOST: [
    "与模型服务的连接已中断，回答没有说完。",
    "The connection was lost before the answer was complete.",
  ],
  MODEL_EMPTY: ["模型没有返回任何内容。", "The model sent nothing."],
} satisfies Record<ModelFailure, readonly [string, string]>);

const NEED_SETTINGS: readonly ModelFailure[] = [
  "MODEL_REGION",
  "MODEL_NOT_ENABLED",
  "MODEL_WITHOUT_TOOLS",
  "MODEL_NOT_FOUND",
  "MODEL_UNAUTHORIZED",
];
const MAX_WORDS_LENGTH = 300;

/**
 * Explains a failure, with the provider's own words, since these often say what to do. The panel's settings are no help
 * if the model is the conversation's.
 */
export function explainFailure(error: string, isLent = false): { error: string; needsSettings: boolean } {
  const [, text, needsSettings = false] = FAILURES.find(([pattern]) => pattern.test(error)) ?? [];
  if (text) return { error: text(), needsSettings };
  const failure = modelFailureIn(error);
  if (!failure) return { error, needsSettings: false };
  const [, words = ""] = /^(?:The )?AI provider [^:]*: (.+)/s.exec(error) ?? [];
  const said = shortened(words, MAX_WORDS_LENGTH);
  const isAboutModel = NEED_SETTINGS.includes(failure);
  const advice = ANSWERS[failure]() + (isAboutModel && isLent ? t.lent() : "");
  return { error: `${advice}${said && `\n${said}`}`, needsSettings: isAboutModel && !isLent };
}

const GONE = "\n(Its pictures are no longer shown.)";

/** Leaves out a chat's oldest pictures if it has too many, or a large one could make every later request fail. */
function withinPictureBudget(messages: readonly AgentMessage[]): AgentMessage[] {
  let room = MAX_PICTURE_TEXT;
  const fits = (images: readonly AgentImage[]) => {
    room -= sumOf(images.map(({ base64 }) => base64.length));
    return room >= 0;
  };
  const fitted = messages.toReversed().map((message): AgentMessage => {
    if (message.role === "tool") {
      const results = message.results.map(({ images, ...result }) =>
        !images || fits(images)
          ? { ...result, ...(images && { images }) }
          : { ...result, output: result.output + GONE },
      );
      return { ...message, results };
    }
    if (message.role !== "user" || !message.images || fits(message.images)) return message;
    return { role: "user", text: message.text + GONE };
  });
  return fitted.reverse();
}

export const transport = createIpcTransport({
  start: (request) => api.aiStream({ ...request, messages: withinPictureBudget(request.messages) }),
  // A stream that can't be cancelled has ended already.
  cancel: (requestId) => void api.aiStreamCancel(requestId).catch(() => {}),
  onStream: (listener) => api.onAiStream(listener),
  // The main process uses the stored settings. Those in a request are ignored, but have to be valid.
  getSettings: defaultSettings,
  unknownErrorText: t.unknown,
  timeoutErrorText: t.timeout,
  creditsErrorText: t.credits,
  networkErrorText: t.network,
});
