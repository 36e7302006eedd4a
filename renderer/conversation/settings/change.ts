import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";

interface Change<Value> {
  readonly from: Value;
  readonly to: Value;
  readonly show: (value: Value) => unknown;
  /** Answers what holds now. */
  readonly write: () => Promise<Value>;
}

/** A choice shows at once, and is taken back when it can't be kept. Answers whether it was. */
export async function changeSetting<Value>({ from, to, show, write }: Change<Value>): Promise<boolean> {
  show(to);
  try {
    show(await write());
    return true;
  } catch (error) {
    show(from);
    reportUnsaved(error);
    return false;
  }
}

export function reportUnsaved(error: unknown): void {
  reportErrorToast(error, { fallbackTitle: t.saveFailed(), duration: 4000 });
}
