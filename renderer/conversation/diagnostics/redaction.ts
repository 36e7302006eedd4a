const QUOTED = `"[^"]*"|'[^']*'`;
const SECRET_KEYS = "token|ticket|(?:api|app)[_-]?key|auth[_-]?str|secret|password|session[_-]?id";

const URLS = /\b(?:https?|file):\/\/[^\s"'<>]+/gi;
const MASKS: readonly (readonly [RegExp, string])[] = [
  [new RegExp(`((?:authorization|cookie)["']?\\s*[:=]\\s*)(?:${QUOTED}|[^\\r\\n]+)`, "gi"), "$1[REDACTED]"],
  [/\b(Bearer|Basic)\s+[^\s"',;]+/gi, "$1 [REDACTED]"],
  [new RegExp(`((?:${SECRET_KEYS})["']?\\s*[:=]\\s*)(?:${QUOTED}|[^\\s,;}"'<>&]+)`, "gi"), "$1[REDACTED]"],
  [/\bsk-[\w-]{8,}/g, "[REDACTED]"],
];

/** A text as a log may have it. It is cut last, so that no half of a secret escapes its mask. */
export function redactDiagnosticText(text: string | null | undefined, maxLength: number): string {
  const plain = (text ?? "").replace(URLS, (url) => url.replace(/\/\/[^/?#]*@/, "//[REDACTED]@").replace(/[?#].*/, ""));
  return MASKS.reduce((masked, [pattern, mask]) => masked.replace(pattern, mask), plain).slice(0, maxLength);
}
