import { expect, test } from "vitest";
import { type ModelFailure, modelFailureIn } from "./failures.ts";

/** Refusals whose reason can only be told by their words: other providers use the same status for other reasons. */
test.each<[failure: ModelFailure, status: number, words: string]>([
  ["MODEL_UNAUTHORIZED", 400, "API key not valid. Please pass a valid API key."],
  ["MODEL_QUOTA", 429, "已达到 5 小时的使用上限。您的限额将在 2026-12-28 21:00:00 重置。"],
  ["MODEL_QUOTA", 429, "Rate limit exceeded: free-models-per-day"],
  ["MODEL_QUOTA", 400, "Budget has been exceeded! Current cost: 10.2, Max budget: 10.0"],
  ["MODEL_QUOTA", 429, "ExceededBudget: End User=a over budget. Spend=10.2, Budget=10.0"],
  ["MODEL_QUOTA", 400, "Your credit balance is too low to access the API."],
  ["MODEL_QUOTA", 429, "Your account org-1 is suspended, please check your plan and billing details"],
  [
    "MODEL_QUOTA",
    429,
    "You exceeded your current quota. See /docs/rate-limits. * limit: 0, model: m. Please retry in 34.07s.",
  ],
  [
    "MODEL_RATE_LIMITED",
    429,
    "You exceeded your current quota. See /docs/rate-limits. * limit: 5, model: m. Please retry in 34.07s.",
  ],
  ["MODEL_UNAVAILABLE", 429, "The engine is currently overloaded, please try again later"],
  ["CONTEXT_TOO_LONG", 429, "rate_limit_exceeded Request too large for m: Limit 30000, Requested 50000."],
  ["CONTEXT_TOO_SMALL", 400, "Cannot truncate prompt with n_keep (5423) >= n_ctx (4096)"],
  ["CONTEXT_TOO_LONG", 400, "Cannot truncate prompt with n_keep (33011) >= n_ctx (32768)"],
  [
    "CONTEXT_TOO_SMALL",
    400,
    "The number of tokens to keep from the initial prompt is greater than the context length (n_keep: 23055>= n_ctx: 4096). Try to load the model with a larger context length, or provide a shorter input",
  ],
  [
    "CONTEXT_TOO_LONG",
    400,
    "Trying to keep the first 20136 tokens when context the overflows. However, the model is loaded with context length of only 16384 tokens, which is not enough. Try to load the model with a larger context length",
  ],
  ["CONTEXT_TOO_LONG", 400, "The decoder prompt (length 20412) is longer than the maximum model length of 16384."],
  ["CONTEXT_TOO_LONG", 400, "max_tokens must be at least 1, got -186."],
  [
    "CONTEXT_TOO_SMALL",
    400,
    "request (9120 tokens) exceeds the available context size (8192 tokens), try increasing it",
  ],
  ["CONTEXT_TOO_LONG", 400, "This model's maximum context length is 131072 tokens. However, you requested 140000."],
  ["CONTEXT_TOO_LONG", 400, "1261 Prompt exceeds max length"],
  ["CONTEXT_TOO_LONG", 400, "InvalidParameter Total tokens of image and text exceed max message tokens."],
  ["CONTEXT_TOO_LONG", 400, "This model's maximum prompt length is 131072 but the request contains 136973 tokens."],
  ["CONTEXT_TOO_LONG", 400, "length of prompt_tokens (68957) must be less than max_seq_len (65536)."],
  ["MODEL_REJECTED", 400, "max_tokens (32000) exceeds the maximum of 8192"],
  ["CONTEXT_TOO_SMALL", 500, "template: error calling raise_exception: No user query found in messages."],
  ["MODEL_TOOLS_OFF", 500, "tools param requires --jinja flag"],
  ["MODEL_TOOLS_OFF", 400, '"auto" tool choice requires --enable-auto-tool-choice and --tool-call-parser to be set'],
  ["MODEL_LOADING", 503, "Loading model"],
  ["MODEL_UNAVAILABLE", 500, "llama runner process has terminated: error loading model"],
  ["MODEL_NOT_FOUND", 503, "分组 default 下模型 m 无可用渠道"],
  ["MODEL_NOT_FOUND", 403, "model_not_found Project `p` does not have access to model `m`"],
  ["MODEL_NOT_ENABLED", 404, "ModelNotOpen Your account has not activated the model m."],
  ["MODEL_WITHOUT_TOOLS", 404, "No endpoints found that support tool use."],
  ["MODEL_REGION", 403, "Country, region, or territory not supported"],
  ["MODEL_REGION", 403, "This model is not available in your region."],
  ["CONTENT_REFUSED", 400, "Content Exists Risk"],
  ["MODEL_UNAVAILABLE", 502, "A web page came in place of an answer"],
  ["MODEL_WEB_PAGE", 403, "A web page came in place of an answer"],
  ["MODEL_WEB_PAGE", 511, "A web page came in place of an answer"],
])("%s: HTTP %i, %s", (failure, status, words) => {
  expect(modelFailureIn(`AI provider returned HTTP ${status}: ${words}`)).toBe(failure);
});
