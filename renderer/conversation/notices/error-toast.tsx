import { isRecord } from "../../../shared/index.ts";
import { currentLanguage, toast } from "../../ui-kit/index.ts";
import { BackendError } from "../backend-access/index.ts";
import { CopyButton } from "./copy-button.tsx";
import { t } from "./texts.ts";

interface ErrorToastOptions {
  readonly fallbackTitle?: string;
  readonly fallbackMessage?: string;
  readonly duration?: number;
  readonly titleAction?: { readonly label: string; readonly run: () => void };
}

/** Whether a message is meant for people, which shows by its language. All others are technical. */
function isForPeople(message: string): boolean {
  return currentLanguage() !== "zh" || /\p{Script=Han}/u.test(message);
}

/**
 * Describes any thrown value in a sentence. There is also a technical detail for a report, if the value has no such
 * sentence or the backend itself has failed. Problems that the person can solve need none.
 */
export function describeError(
  error: unknown,
  { fallbackMessage }: Pick<ErrorToastOptions, "fallbackMessage"> = {},
): { readonly message: string; readonly detail?: string } {
  const own = isRecord(error) ? (error.error_msg ?? error.message) : error;
  const said = typeof own === "string" ? own : "";
  if (said && !isForPeople(said)) return { message: fallbackMessage || t.unexplained(), detail: said };
  const message = said || fallbackMessage || t.networkError();
  const detail = error instanceof BackendError && error.status >= 500 ? error.refusal?.code : undefined;
  return detail ? { message, detail } : { message };
}

export function reportErrorToast(error: unknown, options: ErrorToastOptions = {}): void {
  const { message, detail } = describeError(error, options);
  toast(message, {
    tone: "error",
    title: options.fallbackTitle,
    duration: options.duration ?? 5000,
    action: options.titleAction,
    footnote: detail && <TechnicalDetail text={detail} />,
  });
}

/** A technical message, which can be copied. It is shown in full in a tooltip. */
export function TechnicalDetail({ text }: { readonly text: string }) {
  return (
    <>
      <span title={text}>{isForPeople(text) ? text : t.technical()}</span>
      <CopyButton text={text} size="xs" />
    </>
  );
}

interface ErrorTextProps {
  readonly error: unknown;
  readonly fallback: string;
}

/** Takes the place of something that couldn't be loaded. The technical detail is shown in a tooltip. */
export function ErrorText({ error, fallback }: ErrorTextProps) {
  const { message, detail } = describeError(error, { fallbackMessage: fallback });
  return <span title={detail}>{message}</span>;
}
