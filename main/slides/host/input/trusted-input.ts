import { TrustedInputs } from "../../../base/index.ts";

const ADMISSION_MS = 5000;

/** One real key press or click admits one privileged action of that view, such as reading the clipboard. */
export class PptxTrustedInputBroker extends TrustedInputs {
  constructor() {
    super(ADMISSION_MS);
  }
}
