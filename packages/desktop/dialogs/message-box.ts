/** A message with buttons. */
import type { AskUser, Form } from "./form.ts";

export interface MessageBoxOptions {
  readonly type?: Form["tone"];
  readonly title?: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons?: readonly string[];
  readonly defaultButton?: number;
  /** The answer when the box is dismissed or its window closes; by default the last button. */
  readonly cancelButton?: number;
  readonly checkbox?: { readonly label: string; readonly checked?: boolean };
  /** The options, of which one can be selected. At first, this is the first one. */
  readonly options?: readonly string[];
  /** A signal that closes the box. */
  readonly signal?: AbortSignal;
}

export interface MessageBoxAnswer {
  readonly button: number;
  readonly checked: boolean;
  /** The selected option, if there were any and a button was pressed. */
  readonly option?: number;
}

export async function messageBox(ask: AskUser, options: MessageBoxOptions): Promise<MessageBoxAnswer> {
  const { type = "info", title = "", message, detail = "", buttons = ["确定"], defaultButton = 0, checkbox } = options;
  const checked = checkbox?.checked ?? false;
  const fields = checkbox ? [{ kind: "checkbox", name: "checkbox", label: checkbox.label, checked } as const] : [];
  // If there is no title, or it is the same as the message, the message is the heading.
  const texts = title === "" || title === message ? { title: message, message: "" } : { title, message };
  const form = { tone: type, ...texts, detail, options: options.options ?? [], fields, buttons, defaultButton };
  const { signal } = options;
  const aborted = new Promise<void>((resolve) => signal?.addEventListener("abort", () => resolve()));
  const answer = signal?.aborted ? undefined : await Promise.race([ask(form), aborted]);
  if (answer?.kind !== "button") return { button: options.cancelButton ?? buttons.length - 1, checked };
  const { checkbox: tick, option } = answer.values;
  return { button: answer.index, checked: tick === "on", ...(option && { option: Number(option) }) };
}
