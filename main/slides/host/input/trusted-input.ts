import { TrustedInputs } from "../../../base/index.ts";
import type { Caller } from "../messages/internal-handlers.ts";

const ADMISSION_MS = 5000;

/** Lets each real key press or click permit one privileged action of its view, such as reading the clipboard. */
export class PptxTrustedInputBroker extends TrustedInputs {
  constructor() {
    super(ADMISSION_MS);
  }
}

/** Whether the editor has the focus and a recent key press or click. The input is used up by this. */
export function spendTrustedInput({ host, editor }: Caller): boolean {
  return editor.page.isFocused && host.trustedInput.consume(editor.id);
}
