import { invokeDesktopChannel } from "../desktop/index.ts";
import { BUILD_VERSION } from "./build-version.ts";

const QUOTED = `"[^"]*"|'[^']*'`;
const SECRET_KEYS = "token|ticket|(?:api|app)[_-]?key|auth[_-]?str|secret|password|session[_-]?id";

const URLS = /\b(?:https?|file):\/\/[^\s"'<>]+/gi;
const MASKS: readonly (readonly [RegExp, string])[] = [
  [new RegExp(`((?:authorization|cookie)["']?\\s*[:=]\\s*)(?:${QUOTED}|[^\\r\\n]+)`, "gi"), "$1[REDACTED]"],
  [/\b(Bearer|Basic)\s+[^\s"',;]+/gi, "$1 [REDACTED]"],
  [new RegExp(`((?:${SECRET_KEYS})["']?\\s*[:=]\\s*)(?:${QUOTED}|[^\\s,;}"'<>&]+)`, "gi"), "$1[REDACTED]"],
  [/\bsk-[\w-]{8,}/g, "[REDACTED]"],
];

/**
 * Makes a text safe for logs. It is cut after the secrets were masked, so that no half of a secret escapes the mask.
 */
export function redactDiagnosticText(text: string | null | undefined, maxLength: number): string {
  const plain = (text ?? "").replace(URLS, (url) => url.replace(/\/\/[^/?#]*@/, "//[REDACTED]@").replace(/[?#].*/, ""));
  return MASKS.reduce((masked, [pattern, mask]) => masked.replace(pattern, mask), plain).slice(0, maxLength);
}

export async function logRouteError(thrown: unknown, componentStack?: string | null): Promise<void> {
  const error = thrown instanceof Error ? thrown : new Error(String(thrown));
  const message = `[RouteErrorBoundary] ${JSON.stringify({
    name: redactDiagnosticText(error.name, 200),
    message: redactDiagnosticText(error.message, 2000),
    stack: redactDiagnosticText(error.stack, 12_000),
    componentStack: redactDiagnosticText(componentStack, 8000),
    route: redactDiagnosticText(location.pathname, 2000),
    buildVersion: redactDiagnosticText(BUILD_VERSION, 200),
  })}`;
  await invokeDesktopChannel("diagnostics.log", { kind: "error", message }).catch(() => console.error(message));
}
