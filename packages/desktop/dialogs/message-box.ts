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
}

export interface MessageBoxAnswer {
  readonly button: number;
  readonly checked: boolean;
}

export async function messageBox(ask: AskUser, options: MessageBoxOptions): Promise<MessageBoxAnswer> {
  const { type = "info", title = "", message, detail = "", buttons = ["确定"], defaultButton = 0, checkbox } = options;
  const checked = checkbox?.checked ?? false;
  const fields = checkbox ? [{ kind: "checkbox", name: "checkbox", label: checkbox.label, checked } as const] : [];
  // A message that has no title, or only repeats it, is the heading.
  const texts = title === "" || title === message ? { title: message, message: "" } : { title, message };
  const answer = await ask({ tone: type, ...texts, detail, fields, buttons, defaultButton });
  if (answer.kind !== "button") return { button: options.cancelButton ?? buttons.length - 1, checked };
  return { button: answer.index, checked: answer.values.checkbox === "on" };
}
