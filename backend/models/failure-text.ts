import { GOOD_CONTEXT, MIN_CONTEXT, type ModelFailure, modelFailureIn } from "../../ai-core/index.ts";
import type { ErrorFallback } from "../../shared/conversation/index.ts";
import { PROXY_FAILED, PROXY_REFUSED } from "../network/index.ts";
import { KEY_MISSING, MODEL_MISSING, UNREACHABLE } from "./connection.ts";

/** Explanations for failures before the request has reached the model. The first that matches the error's text counts. */
const NEARBY: readonly (readonly [pattern: RegExp, code: string, text: string])[] = [
  [new RegExp(MODEL_MISSING), "NO_MODEL", "还没有可用的模型，请先添加一个模型。"],
  [new RegExp(KEY_MISSING), "MODEL_KEY_REQUIRED", "这个模型的 API Key 未能保留，请在模型配置中重新输入。"],
  [new RegExp(PROXY_REFUSED), "PROXY_UNAUTHORIZED", "代理服务器要求登录，或不接受当前的用户名和密码。请检查代理设置。"],
  [
    // The second part matches both Node's codes and its messages.
    new RegExp(`(${PROXY_FAILED}|${UNREACHABLE}): .*(self.signed.cert|issuer.cert|first cert|leaf.signature)`, "i"),
    "MODEL_UNREACHABLE",
    "连接模型服务时收到了不受信任的证书，它多半来自公司的安全网关或内部服务器。请管理员把公司的根证书安装到这台电脑的系统中，并用 Node.js 24 的最新版启动 Lumaro。",
  ],
  [new RegExp(PROXY_FAILED), "PROXY_UNREACHABLE", "无法通过代理服务器连接模型服务。请检查代理设置和接口地址。"],
  [
    new RegExp(`${UNREACHABLE}: ECONNREFUSED`),
    "MODEL_UNREACHABLE",
    "模型服务拒绝连接。自己运行的模型，请先启动它的程序；其他的，请检查网络和接口地址。",
  ],
  [new RegExp(UNREACHABLE), "MODEL_UNREACHABLE", "无法连接模型服务，请检查网络和接口地址。"],
  [/^Tool input was unusable/, "MODEL_INPUT_UNUSABLE", "模型连续给出无法使用的操作。请重试，或把要求拆小。"],
];

const TEXTS: Record<ModelFailure, string> = {
  MODEL_WEB_PAGE: "模型服务的地址返回了一个网页。请检查接口地址，并确认当前网络不需要先登录。",
  CONTEXT_TOO_LONG:
    "内容超过了这个模型一次能处理的长度。请分几次发送，或新建会话后重试；仍然不行的，请换用上下文更长的模型。自己运行的模型，可以把上下文长度再调大一倍。",
  CONTEXT_TOO_SMALL: `模型的上下文长度太小，放不下助手要用的内容。请在运行模型的程序中把它调到 ${GOOD_CONTEXT}（至少 ${MIN_CONTEXT}）再重试：Ollama 在设置（Settings）的 Context length 中调，LM Studio 在加载模型时调。内存不够的，请换一个更小的模型。`,
  CONTENT_REFUSED: "模型服务拒绝了这次的内容，请调整后重试。",
  MODEL_REGION: "这个模型服务不支持当前网络所在的地区，请换一个模型。单位有代理的，请在“设置”的“网络”中填写。",
  MODEL_NOT_ENABLED: "服务商账户还没有开通这个模型，请在服务商网站开通后重试，或换一个模型。",
  MODEL_WITHOUT_TOOLS: "这个模型不能调用工具，助手无法用它工作，请换一个模型。",
  MODEL_TOOLS_OFF:
    "运行模型的程序没有打开工具调用。请加上启动参数后重新启动它：llama.cpp 用 --jinja，vLLM 用 --enable-auto-tool-choice 和 --tool-call-parser。",
  MODEL_QUOTA: "模型服务的账户余额或额度不足，请充值或更换模型后重试。",
  MODEL_UNAUTHORIZED: "模型服务拒绝了请求，请在模型配置中检查 API Key 及其权限。",
  MODEL_NOT_FOUND: "模型服务找不到这个模型，请检查接口地址和模型名称。",
  MODEL_RATE_LIMITED: "请求过于频繁或额度已用尽，请稍后重试。",
  MODEL_REJECTED: "模型服务不接受这次请求，原因见错误详情。可以换一个模型重试。",
  MODEL_LOADING: "模型还在加载，请等它加载完再重试。",
  MODEL_UNAVAILABLE: "模型服务暂时不可用，请稍后重试。",
  MODEL_SILENT: "模型长时间没有响应，请重试。",
  MODEL_CONNECTION_LOST: "与模型服务的连接已中断，回答没有说完，请重试。",
  MODEL_EMPTY: "模型没有返回任何内容，请重试。",
};

/** Explains a failed turn to people, besides the provider's own words. */
export function explainFailure(rawError: string): ErrorFallback {
  const [, code, text] = NEARBY.find(([pattern]) => pattern.test(rawError)) ?? [];
  if (code) return { error_code: code, error_msg: text, rawError };
  const failure = modelFailureIn(rawError);
  const error_msg = failure ? TEXTS[failure] : "模型未能完成回答，请重试。";
  return { error_code: failure ?? "MODEL_FAILED", error_msg, rawError };
}
