/** Filters errors: only those written for the page are sent to it. Others are only logged. */
import { failure, type SlidesIpcResult } from "../../../../pptx-runtime/contract/index.ts";
import { compact, errorCode, errorMessage, isOneOf } from "../../../../shared/index.ts";
import type { Router } from "./state.ts";

const PUBLIC_SLIDES_ERROR_NAMES = [
  "WebContentsRegistryError",
  "SlidesWorkspaceError",
  "SlidesApiRequestError",
  "PptxAiSettingsConflictError",
  "PptxAiCredentialError",
  "PptxInsertFileError",
];
const PUBLIC_CODES = [
  "DOCUMENT_OWNED_BY_OTHER_PROCESS",
  "DOCUMENT_OWNERSHIP_UNAVAILABLE",
  "DOCUMENT_OWNERSHIP_LEASE_INVALID",
  "UNDO_EMPTY",
  "REDO_EMPTY",
  "STEP_HELD_BY_RUN",
];

export function isPublicSlidesError(error: unknown): boolean {
  if (!(error instanceof Error) || errorCode(error) === undefined) return false;
  return PUBLIC_SLIDES_ERROR_NAMES.includes(error.name) || isOneOf(errorCode(error), PUBLIC_CODES);
}

export function classify(router: Router, error: unknown, context: object): SlidesIpcResult {
  const code = errorCode(error);
  if (code !== undefined && isPublicSlidesError(error)) return failure(code, errorMessage(error));
  reportDiagnostic(router, "invoke-unclassified-error", context, error);
  return failure("IPC_INTERNAL_ERROR", "The Slides IPC request failed");
}

export function reportDiagnostic({ diagnostic }: Router, event: string, detail: object, error: unknown): void {
  try {
    diagnostic?.(`[slides-router] ${JSON.stringify({ event, ...detail, error: describeError(error) })}`);
  } catch {
    // A failure to log must not change the response.
  }
}

export function schemaMismatch(method: string): string {
  return `The slidesApi.${method} request does not match wire schema v1`;
}

function describeError(error: unknown): object {
  if (!(error instanceof Error)) return { value: String(error).slice(0, 500) };
  return compact({
    name: error.name,
    code: errorCode(error),
    message: error.message.slice(0, 1000),
    stack: error.stack?.slice(0, 4000),
    cause: error.cause instanceof Error ? error.cause.message.slice(0, 500) : undefined,
  });
}
