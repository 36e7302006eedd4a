import type { ViewCommandContext } from "../../view/index.ts";
import { t } from "./messages.ts";

/** Asks the conversation beside the workbook. Its experts answer there. */
export async function requestFactCheck({ setMessage }: ViewCommandContext): Promise<void> {
  setMessage(t.factCheckSending());
  const { ok, error } = await window.workbookHost.requestFactCheck();
  setMessage(ok ? t.factCheckSent() : (error ?? t.factCheckFailed()));
}
