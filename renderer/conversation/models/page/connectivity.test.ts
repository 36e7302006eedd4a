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
  [[[400, "Unauthorized for image models"]], "1个模型连通性检测失败"],
  [[[400, "Unsupported parameter: 'max_tokens' is not supported with this model"]], "1个模型连通性检测失败"],
  [
    [[400, "gemma:2b does not support tools"]],
    "这个模型不能调用工具，智能体无法用它工作。请换一个支持工具调用的模型。",
  ],
  [[[401, "Incorrect key"]], "服务商拒绝了这个 API Key，请核对后重试。"],
])("%j is told as %s", (failures, summary, serviceType = "maas") => {
  const results = failures.map(([status, message]) => ({ ok: false, status, message }));
  expect(describeFailures(results, serviceType)?.summary).toBe(summary);
});
