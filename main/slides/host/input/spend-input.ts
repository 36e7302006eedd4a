import type { Caller } from "../messages/internal-handlers.ts";

/** True when the editor has the focus and a recent key press or click, which is used up by this. */
export function spendTrustedInput({ host, editor }: Caller): boolean {
  return editor.page.isFocused && host.trustedInput.consume(editor.id);
}
