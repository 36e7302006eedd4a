import { expect, test } from "vitest";
import { describeFailures } from "./connectivity.ts";

test.each<[failures: [status: number, message: string][], summary: string, serviceType?: string]>([
  [[[429, "Sarvik.81022"]], "1个模型额度已用尽"],
  [[[400, "Too Many Requests"]], "1个模型请求限流"],
  [[[504, ""]], "1个模型连接超时"],
  [[[502, "bad gateway"]], "1个模型服务暂时不可用"],
  [[[403, "Subscription has expired"]], "1个模型订阅无效或已过期"],
  [
    [
      [500, ""],
      [403, "Sarvik.81019"],
    ],
    "Token Plan 订阅无效或已过期",
    "varn-plan",
  ],
  [
    [
      [400, "?"],
      [400, "Sarvik.81018"],
      [400, "不支持Token Plan"],
    ],
    "2个模型不支持Token Plan订阅；1个模型连通性检测失败",
  ],
  [[[404, "This model does not support chat completions"]], "这个模型不支持对话，请换一个对话模型。"],
  [
    [[404, "AI provider returned HTTP 404: models/m is not found, or is not supported for generateContent"]],
    "找不到这个模型，请核对模型名称。自己填写的接口地址应类似 https://api.example.com/v1。",
  ],
  [[[400, "Unauthorized for image models"]], "1个模型连通性检测失败"],
  [[[400, "Unsupported parameter: 'max_tokens' is not supported with this model"]], "1个模型连通性检测失败"],
  [[[400, "Invalid request: type of the schema is not defined"]], "1个模型连通性检测失败"],
  [[[400, "Invalid request content: Each message must have at least one content element."]], "1个模型连通性检测失败"],
  [[[400, "gemma:2b does not support tools"]], "这个模型不能调用工具，助手无法用它工作。请换一个支持工具调用的模型。"],
  [
    [[200, "Cannot truncate prompt with n_keep (9100) >= n_ctx (4096)"]],
    "模型的上下文长度太小，放不下助手要用的内容。请在运行模型的程序中把它调到 32768（至少 16384）再测试：Ollama 在设置（Settings）的 Context length 中调，LM Studio 在加载模型时调。内存不够的，请换一个更小的模型。",
  ],
  [[[401, "AI provider returned HTTP 401"]], "服务商拒绝了这个 API Key，请核对后重试。"],
  [[[400, "AI provider returned HTTP 400: API key not valid"]], "服务商拒绝了这个 API Key，请核对后重试。"],
  [[[429, "AI provider returned HTTP 429: 余额不足或无可用资源包,请充值。"]], "服务商账户的余额不足，请充值后重试。"],
  [
    [[0, "The AI provider cannot be reached: ECONNREFUSED"]],
    "接口地址拒绝连接。自己运行的模型，请先启动它的程序；其他的，请检查地址。",
  ],
  [[[429, "AI provider returned HTTP 429: Please retry in 34.07s."]], "1个模型请求限流"],
])("%j is shown as %s", (failures, summary, serviceType = "maas") => {
  const results = failures.map(([status, message]) => ({ ok: false, status, message }));
  expect(describeFailures(results, serviceType)?.summary).toBe(summary);
});
