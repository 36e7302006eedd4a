import { isRecord } from "../../../shared/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { BackendError } from "../backend-access/index.ts";
import { CopyButton } from "./copy-button.tsx";
import { t } from "./texts.ts";

interface ErrorToastOptions {
  readonly fallbackTitle?: string;
  readonly fallbackMessage?: string;
  readonly duration?: number;
  readonly titleAction?: { readonly label: string; readonly run: () => void };
}

/**
 * A sentence for whatever was thrown. Where the backend itself has failed there is a code besides, for a report; what the
 * person can put right needs none.
 */
export function describeError(
  error: unknown,
  { fallbackMessage }: Pick<ErrorToastOptions, "fallbackMessage"> = {},
): { readonly message: string; readonly code?: string } {
  const own = isRecord(error) ? (error.error_msg ?? error.message) : error;
  const message = (typeof own === "string" && own) || fallbackMessage || t.networkError();
  const code = error instanceof BackendError && error.status >= 500 ? error.refusal?.code : undefined;
  return code ? { message, code } : { message };
}

export function reportErrorToast(error: unknown, options: ErrorToastOptions = {}): void {
  const { message, code } = describeError(error, options);
  toast(message, {
    tone: "error",
    title: options.fallbackTitle,
    duration: options.duration ?? 5000,
    action: options.titleAction,
    footnote: code && (
      <>
        {code}
        <CopyButton text={code} size="xs" />
      </>
    ),
  });
}
