/**
 * Converts errors to codes for clients. The original messages aren't sent, since they may contain paths and information
 * about other agents.
 */
import { errorMessage } from "../../shared/index.ts";

interface PublicFailure {
  readonly status: number;
  readonly code: string;
}

/** Messages may match several patterns. The first one is used. */
const KNOWN: readonly [RegExp, number, string][] = [
  [/capability is revoked or expired|capability was revoked/i, 403, "XLSX_CAPABILITY_INVALID"],
  [/revision is stale/i, 409, "XLSX_REVISION_STALE"],
  [/renderer is not ready/i, 409, "XLSX_RENDERER_NOT_READY"],
  [/identity is stale/i, 409, "XLSX_IDENTITY_STALE"],
  [
    /no active workbook|workbook binding is stale|surface binding is ambiguous|xlsxnativehost is not started/i,
    409,
    "XLSX_WORKBOOK_BINDING_UNAVAILABLE",
  ],
  [/host is stopping|workbook is closing/i, 409, "XLSX_WORKBOOK_CLOSING"],
  [/no place to save to/i, 409, "XLSX_SAVE_AS_REQUIRED"],
  [/not saved: cancelled/i, 409, "XLSX_SAVE_CANCELLED"],
  [/not saved: changed elsewhere/i, 409, "XLSX_FILE_CHANGED"],
  [/not saved/i, 409, "XLSX_SAVE_FAILED"],
];

export function publicFailure(error: unknown): PublicFailure {
  const message = errorMessage(error);
  const [, status = 409, code = "XLSX_IPC_UNAVAILABLE"] = KNOWN.find(([pattern]) => pattern.test(message)) ?? [];
  return { status, code };
}

const ADVICE: Readonly<Record<string, string>> = {
  XLSX_REVISION_STALE: "The workbook has changed since you last read it. Read what you want to change again.",
  XLSX_RENDERER_NOT_READY: "The workbook is still loading. Try again in a moment.",
  XLSX_WORKBOOK_CLOSING: "The person is just closing the workbook. What you asked was not done.",
  XLSX_WORKBOOK_BINDING_UNAVAILABLE: "No workbook is open for this conversation any more.",
};

/** The message for an agent, which can solve some of the problems. */
export function failureForAgent(error: unknown): string {
  const { code } = publicFailure(error);
  return `${code}: ${ADVICE[code] ?? "The workbook can't be reached now. What you asked may not have been done: read before you repeat it."}`;
}
