/** Summarises a thrown value for logs: its kind, and its texts, which are shortened and have no secrets. */

export interface FaultSummary {
  readonly category: string;
  readonly messageDigest: string;
  readonly stackDigest: string;
}

const MAX_FAULT_MESSAGE_CHARS = 512;
const MAX_FAULT_STACK_LINES = 20;
const MAX_FAULT_STACK_LINE_CHARS = 200;

/** The first group of each pattern is kept, and the rest is removed. */
const SENSITIVE_TEXT_PATTERNS = [
  /(bearer\s+)[\w.-]+/gi,
  /((?:api[-_]?key|token|secret|password)["'=:\s]+)\S+/gi,
  /(cookie)["'=:\s]+\S+/gi,
  /(\b)(?:sk-(?:[a-z]+\d*-)*|AIza)[A-Za-z0-9][\w-]{7,}/g,
];

function redact(text: string): string {
  return SENSITIVE_TEXT_PATTERNS.reduce((result, pattern) => result.replace(pattern, "$1[REDACTED]"), text);
}

export function errorClassName(error: Error): string {
  return error.constructor?.name || "Error";
}

function textOf(value: unknown, fallback: string): string {
  try {
    return String(value);
  } catch {
    return fallback;
  }
}

export function summarizeFault(error: unknown): FaultSummary {
  const isError = error instanceof Error;
  const category = isError ? errorClassName(error) : `Rejection(${typeof error})`;
  const stackLines = redact(isError ? (error.stack ?? "") : "").split("\n", MAX_FAULT_STACK_LINES);
  return {
    category,
    messageDigest: redact(textOf(isError ? error.message : error, category)).slice(0, MAX_FAULT_MESSAGE_CHARS),
    stackDigest: stackLines.map((line) => line.slice(0, MAX_FAULT_STACK_LINE_CHARS)).join("\n"),
  };
}
