/** Finds out why a model has failed its test, from the provider's status and message. */
import { exampleAddress, type ModelFailure, modelFailureIn } from "../../../../ai-core/index.ts";
import type { ModelTestResult } from "../../../../shared/conversation/index.ts";
import { t } from "./texts.ts";

/** The possible reasons. The first one that fits counts. */
const REASONS = [
  {
    reason: "subscription",
    words: /Token Plan 订阅无效或已过期|Sarvik\.81019|no valid token plan subscription|subscription has expired/i,
  },
  { reason: "quota-exhausted", words: /额度已用尽|Sarvik\.81022|tokens?\s*used\s*up/i },
  { reason: "unsupported-plan", words: /不支持Token Plan|Sarvik\.81018|does not support the token plan subscription/i },
  {
    reason: "not-enabled",
    words: /尚未开通该模型|Sarvik\.81004|Invalid request because you do not have access to it/i,
  },
  { reason: "rate-limit", words: /rate limit|too many requests|限流/i, status: 429 },
  { reason: "timeout", words: /timed? ?out|超时/i, status: 504 },
] as const;

type FailureReason = (typeof REASONS)[number]["reason"] | "server" | "other";

function classifyConnectivityFailure(status: number, message: string): FailureReason {
  const rule = REASONS.find((rule) => rule.words.test(message) || ("status" in rule && rule.status === status));
  return rule?.reason ?? (status >= 500 ? "server" : "other");
}

const OF_ACCESS =
  /unauthorized|forbidden|invalid\s+api\s*key|authentication|authorization|permission|not\s+(subscribe|opened|enabled|activated)|access\s+denied|no\s+access/i;
const OF_CAPABILITY =
  /unsupported|not\s+support|not\s+(available\s+for|compatible\s+with)\s+(chat|completion)|invalid\s+(endpoint|path|operation)|wrong\s+(endpoint|api)|(model|task)\s+type|chat\s+completion|completion\s+operation|embedding|vector|rerank|ranking|video|image|generation|edit/i;

/**
 * Matches messages that complain about the request and not about the model, although they say "unsupported" as well.
 */
const OF_REQUEST =
  /unsupported.(parameter|value)|unrecognized|extra inputs|\b(max_\w*tokens|temperature|reasoning\w*|stream_options|tool_call_id)\b/i;

/** Whether the model exists, but isn't made for chats. */
function isCapabilityMismatch(status: number, message: string): boolean {
  const isRefused =
    [400, 404, 405, 422, 501].includes(status) && !OF_ACCESS.test(message) && !/not found/i.test(message);
  return isRefused && !OF_REQUEST.test(message) && OF_CAPABILITY.test(message);
}

const COUNTED: readonly (readonly [FailureReason, (values: { n: number }) => string])[] = [
  ["subscription", t.noSubscription],
  ["unsupported-plan", t.unsupportedPlan],
  ["not-enabled", t.notEnabled],
  ["quota-exhausted", t.quotaExhausted],
  ["rate-limit", t.rateLimit],
  ["timeout", t.timeout],
  ["server", t.server],
  ["other", t.other],
];

function summarizeConnectivityFailures(reasons: readonly FailureReason[], serviceType: string): string {
  if (serviceType === "varn-plan" && reasons.includes("subscription")) return t.subscription();
  return COUNTED.flatMap(([counted, say]) => {
    const n = reasons.filter((reason) => reason === counted).length;
    return n > 0 ? say({ n }) : [];
  }).join("；");
}

/** What to do about each failure. Providers use several statuses for the same one. */
const ADVICE: Partial<Record<ModelFailure, () => string>> = {
  MODEL_WEB_PAGE: t.webPage,
  MODEL_REGION: t.region,
  MODEL_QUOTA: t.noCredit,
  MODEL_NOT_ENABLED: t.enableFirst,
  MODEL_WITHOUT_TOOLS: t.noTools,
  MODEL_TOOLS_OFF: t.toolsOff,
  MODEL_LOADING: t.loading,
  CONTEXT_TOO_SMALL: t.contextTooSmall,
  MODEL_UNAUTHORIZED: t.checkKey,
};
/** Reasons that are derived from the status alone. */
const VAGUE: readonly FailureReason[] = ["other", "rate-limit", "server"];

function adviceFor({ status, message }: ModelTestResult): string | undefined {
  const reason = classifyConnectivityFailure(status, message);
  if (!VAGUE.includes(reason)) return undefined;
  if (message.startsWith("The network proxy")) return t.checkProxy();
  const failure = modelFailureIn(message);
  const advice = failure && ADVICE[failure];
  if (advice) return advice();
  if (failure !== "CONTEXT_TOO_LONG" && isCapabilityMismatch(status, message)) return t.notForChat();
  if (failure === "MODEL_NOT_FOUND") return t.checkName({ example: exampleAddress("openai") });
  if (status !== 0) return undefined;
  return message.endsWith("ECONNREFUSED") ? t.notRunning() : t.checkAddress();
}

export interface Problem {
  readonly summary: string;
  /** The provider's own message. */
  readonly detail?: string;
}

/** Describes the failures of several tests. Returns undefined if all models have answered. */
export function describeFailures(results: readonly ModelTestResult[], serviceType: string): Problem | undefined {
  const failures = results.filter(({ ok }) => !ok);
  const [first] = failures;
  if (!first) return undefined;
  const reasons = failures.map(({ status, message }) => classifyConnectivityFailure(status, message));
  const advice = results.length === 1 ? adviceFor(first) : undefined;
  return { summary: advice ?? summarizeConnectivityFailures(reasons, serviceType), detail: first.message };
}
