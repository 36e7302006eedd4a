import { WORKBOOK_CHANNELS } from "../../../shared/workbook/index.ts";
import { sessionOf } from "../sessions/calls.ts";
import type { SheetsView } from "../state/view.ts";

// biome-ignore lint/suspicious/noControlCharactersInRegex: file names can't have control characters
const UNFIT = /[\\/:*?"<>|\u0000-\u001f]/g;
const MAX_NAME = 100;

/** Names a new workbook. Its first save suggests this name. A workbook with a file keeps the file's name. */
export function renameBlank(view: SheetsView, sessionId: unknown, baseName: unknown): string | null {
  const session = sessionOf(view, sessionId);
  if (typeof baseName !== "string" || baseName.length > MAX_NAME) throw new Error("Invalid workbook name.");
  const name = baseName.replace(UNFIT, " ").trim();
  if (session.file.path !== undefined || name === "" || name === session.file.name) return null;
  session.file = { ...session.file, name };
  view.page.send(WORKBOOK_CHANNELS.workbookRenamed, name);
  return name;
}
