/** Failures reach pages and the store as texts. This tells what one means, for people to be told in their own language. */
import { EMPTY_STREAM_MARK } from "../messages.ts";
import { CONNECTION_LOST, WEB_PAGE } from "./model-error.ts";
import { SILENT } from "./silence.ts";

/** The first that matches holds. */
const PATTERNS = {
  MODEL_WEB_PAGE: new RegExp(WEB_PAGE),
  CONTEXT_TOO_LONG:
    /context.?(length|window|limit)|maximum context|(prompt|input|request) is too (long|large)|too many (input )?tokens|HTTP 413\b/i,
  CONTENT_REFUSED:
    /refused to answer|content.?(filter|policy|management)|data.?inspection|sensitive (words|content)|违规|敏感/i,
  MODEL_QUOTA:
    /HTTP 402\b|insufficient.?(quota|balance|credit)|exceeded your current quota|credit balance|余额不足|欠费|resource pack/i,
  MODEL_UNAUTHORIZED: /HTTP 40[13]\b/,
  MODEL_NOT_FOUND: /HTTP 404\b|model.?not.?(found|exist)|no such model/i,
  MODEL_RATE_LIMITED: /HTTP 429\b/,
  MODEL_REJECTED: /HTTP (400|405|415|422)\b/,
  MODEL_UNAVAILABLE: /HTTP 5\d\d\b|broke off its answer|overloaded|at capacity|server is busy/i,
  MODEL_SILENT: new RegExp(`${SILENT}|egress request timed out`),
  MODEL_CONNECTION_LOST: new RegExp(`${CONNECTION_LOST}|^terminated$|^aborted$|socket hang up`),
  MODEL_EMPTY: new RegExp(EMPTY_STREAM_MARK.replace(/[()]/g, "\\$&")),
} as const;

export type ModelFailure = keyof typeof PATTERNS;

export function modelFailureIn(error: string): ModelFailure | undefined {
  const kinds = Object.keys(PATTERNS) as ModelFailure[];
  return kinds.find((kind) => PATTERNS[kind].test(error));
}
