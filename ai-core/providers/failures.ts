/**
 * Determines the reason of a failure from its text, in which form pages and the store receive it. People then see it in
 * their own language.
 */
import { EMPTY_STREAM_MARK } from "../messages.ts";
import { CONNECTION_LOST, CONTEXT_FULL, WEB_PAGE } from "./model-error.ts";
import { SILENT } from "./silence.ts";

/**
 * The minimum context for an agent's instructions, its tools and a document. Programs on a person's own computer have a
 * smaller one by default.
 */
export const MIN_CONTEXT = 16_384;
/** A context that is also sufficient for long documents and large tables. */
export const GOOD_CONTEXT = 32_768;
/**
 * Patterns for the size of the context in an error. The first one finds the limit even if the sentence has other
 * numbers.
 */
const NAMED_CONTEXTS = [
  /n_ctx\D{0,6}(\d+)/i,
  /(?:context (?:length|size|window)|maximum (?:model|prompt) length|max_seq_len)\D{0,12}(\d[\d,]*)/i,
];

/** The size of the model's context in tokens, if a refusal contains it. */
export function contextNamedIn(error: string): number | undefined {
  const [named] = NAMED_CONTEXTS.flatMap((pattern) => pattern.exec(error)?.[1] ?? []);
  return named === undefined ? undefined : Number(named.replaceAll(",", ""));
}

/**
 * The reasons of failures. The first pattern that matches is used. Texts come before status codes, since providers
 * agree on few of these: a wrong key may result in 400 or even 200, and an unpaid bill in 400, 403 or 429.
 */
const PATTERNS = [
  [
    "CONTEXT_TOO_SMALL",
    // If the beginning of a request was cut off, it may no longer have any message of the person.
    new RegExp(`larger context length|context size[.,] try increasing|no user query found|${CONTEXT_FULL}`, "i"),
  ],
  [
    "CONTEXT_TOO_LONG",
    /n_ctx|context.?(length|window|limit|size)|maximum context|(prompt|input|request) (is )?too (long|large)|too many (input )?tokens|token (count|limit)\b.*exceed|exceed.*token limit|range of input length|maximum (model|prompt) length|max_seq_len|\b(prompt|input length|tokens)\b.{0,30} exceeds? (the )?max|max_(new_)?tokens`? must be (<=|at least 1, got -)|超长|HTTP 413\b/i,
  ],
  // A gateway also returns a web page if the server behind it has failed. Models never redirect requests, but login
  // pages do.
  ["MODEL_WEB_PAGE", new RegExp(`^(?!.*HTTP 5(?!11)).*${WEB_PAGE}|(unexpected|HTTP) redirect`)],
  [
    "CONTENT_REFUSED",
    /refused to answer|content.?(filter|policy|management)|data.?inspection|inappropriate content|exists risk|high risk|was flagged|new_sensitive|sensitive.?(words|content|information)|违规|敏感/i,
  ],
  [
    "MODEL_REGION",
    /(location|region|country|territory)\b.{0,40}not supported|unsupported.countr|request not allowed|not (available|supported) in (your|this) (region|country|location)/i,
  ],
  [
    "MODEL_QUOTA",
    /limit: 0\b|credits are depleted|(spending|usage) limit|budget has been exceeded|over budget|is suspended.*billing|使用上限|-per-day/i,
  ],
  // The error may also mention an insufficient balance, although only the limit per minute was exceeded.
  ["MODEL_RATE_LIMITED", /try (again )?in \d|rate.?limit|#token-limit/i],
  [
    "MODEL_QUOTA",
    /HTTP 402\b|insufficient.?(user.?)?(quota|balance|credit)|balance is insufficient|overdue|arrearage|free tier.*exhausted|reached the set inference limit|exceeded your current quota|credit balance|any credits|额度(不足|已用尽)|余额不足|欠费|resource pack/i,
  ],
  ["MODEL_NOT_ENABLED", /not activated|must be verified|matching your data policy|未开通/i],
  ["MODEL_TOOLS_OFF", /requires? --(jinja|enable-auto-tool-choice)/i],
  [
    "MODEL_WITHOUT_TOOLS",
    /(not|n't) support (tools?|function)|endpoints found that support tool|tool (use|calling|choice).*not (supported|enabled)/i,
  ],
  [
    "MODEL_NOT_FOUND",
    /HTTP 404\b|model.{0,3}(does )?not.?(found|exist)|no such model|(invalid|unknown).?model|not a valid model|模型不存在|无可用渠道/i,
  ],
  [
    "MODEL_UNAUTHORIZED",
    /HTTP 40[13]\b|(incorrect|invalid) api.?key|\bkey (is )?(not valid|invalid)|login fail|^unauthorized$|token.{0,4} (expired|invalid)|令牌/i,
  ],
  ["MODEL_LOADING", /(^|: )loading model\W*$/i],
  ["MODEL_UNAVAILABLE", /HTTP 5\d\d\b|broke off its answer|overloaded|at capacity|server is busy|访问量过大/i],
  ["MODEL_RATE_LIMITED", /HTTP 429\b/],
  ["MODEL_REJECTED", /HTTP (400|405|415|422)\b/],
  ["MODEL_SILENT", new RegExp(`${SILENT}|egress request timed out`)],
  ["MODEL_CONNECTION_LOST", new RegExp(`${CONNECTION_LOST}|^terminated$|^aborted$|socket hang up`)],
  ["MODEL_EMPTY", new RegExp(EMPTY_STREAM_MARK.replace(/[()]/g, "\\$&"))],
] as const;

export type ModelFailure = (typeof PATTERNS)[number][0];

export function modelFailureIn(error: string): ModelFailure | undefined {
  const failure = PATTERNS.find(([, pattern]) => pattern.test(error))?.[0];
  const context = isAboutContext(failure) ? contextNamedIn(error) : undefined;
  if (context === undefined) return failure;
  return context < MIN_CONTEXT ? "CONTEXT_TOO_SMALL" : "CONTEXT_TOO_LONG";
}

/** Whether a shorter conversation may help. */
export function isAboutContext(failure: ModelFailure | undefined): boolean {
  return failure === "CONTEXT_TOO_SMALL" || failure === "CONTEXT_TOO_LONG";
}
