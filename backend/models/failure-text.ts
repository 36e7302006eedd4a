import type { ErrorFallback } from "../../shared/conversation/index.ts";
import { PROXY_FAILED, PROXY_REFUSED } from "../network/index.ts";
import { KEY_MISSING, MODEL_MISSING, UNREACHABLE } from "./connection.ts";

/** The first that matches the error's text holds. */
const EXPLANATIONS: readonly (readonly [pattern: RegExp, code: string, text: string])[] = [
  [new RegExp(MODEL_MISSING), "NO_MODEL", "还没有可用的模型，请先添加一个模型。"],
  [new RegExp(KEY_MISSING), "MODEL_KEY_REQUIRED", "这个模型的 API Key 未能保留，请在模型配置中重新输入。"],
  [new RegExp(PROXY_REFUSED), "PROXY_UNAUTHORIZED", "代理服务器要求登录，或不接受当前的用户名和密码。请检查代理设置。"],
  [new RegExp(PROXY_FAILED), "PROXY_UNREACHABLE", "无法通过代理服务器连接模型服务。请检查代理设置和接口地址。"],
  [
    /context.?(length|window)|maximum context|(prompt|input|request) is too (long|large)|too many (input )?tokens|HTTP 413\b/i,
    "CONTEXT_TOO_LONG",
    "对话内容超过了这个模型能处理的长度。请新建会话，或换用上下文更长的模型。",
  ],
  [
    /content.?(filter|policy|management)|data.?inspection|sensitive (words|content)|违规|敏感/i,
    "CONTENT_REFUSED",
    "模型服务拒绝了这次的内容，请调整后重试。",
  ],
  [/HTTP 40[13]\b/, "MODEL_UNAUTHORIZED", "模型服务拒绝了请求，请在模型配置中检查 API Key 及其权限。"],
  [/HTTP 402\b/, "MODEL_QUOTA", "模型服务的账户余额不足，请充值或更换模型后重试。"],
  [/HTTP 404\b/, "MODEL_NOT_FOUND", "模型服务找不到这个模型，请检查接口地址和模型名称。"],
  [/HTTP 429\b/, "MODEL_RATE_LIMITED", "请求过于频繁或额度已用尽，请稍后重试。"],
  [/HTTP (400|422)\b/, "MODEL_REJECTED", "模型服务不接受这次请求，原因见错误详情。可以换一个模型重试。"],
  [/HTTP 5\d\d\b|overloaded|at capacity|server is busy/i, "MODEL_UNAVAILABLE", "模型服务暂时不可用，请稍后重试。"],
  [new RegExp(UNREACHABLE), "MODEL_UNREACHABLE", "无法连接模型服务，请检查网络和接口地址。"],
  [/^terminated$/, "MODEL_CONNECTION_LOST", "与模型服务的连接已中断，请重试。"],
];

/** What people are told of a failed turn, beside the provider's own words. */
export function explainFailure(rawError: string): ErrorFallback {
  const [, code = "MODEL_FAILED", text = "模型未能完成回答，请重试。"] =
    EXPLANATIONS.find(([pattern]) => pattern.test(rawError)) ?? [];
  return { error_code: code, error_msg: text, rawError };
}
