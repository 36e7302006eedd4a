import type { DesktopPayload } from "../../../shared/desktop/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { downloadInBrowser, invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";

type SavedDocument = DesktopPayload<"document.save">;
export type DocumentFormat = SavedDocument["format"];

const MEDIA_TYPES: Partial<Record<DocumentFormat, string>> = { html: "text/html", md: "text/markdown" };

/** Whether a format can be saved here. Printing needs the desktop, while a browser can only download texts. */
export function canSave(format: DocumentFormat): boolean {
  return isDesktopApp() || MEDIA_TYPES[format] !== undefined;
}

/**
 * Saves a file where the person chooses. When it is saved, the message `done` offers to open it. Cancelling gives no
 * message.
 */
export async function saveDocument(file: SavedDocument, done: string): Promise<void> {
  if (isDesktopApp()) {
    const { savedId } = await invokeDesktopChannel("document.save", file);
    if (savedId !== undefined)
      toast(done, { tone: "success", action: { label: t.open(), run: () => openSaved(savedId) } });
    return;
  }
  const content = new Blob([file.content], { type: `${MEDIA_TYPES[file.format]};charset=utf-8` });
  downloadInBrowser(`${file.name}.${file.format}`, content);
  toast(done, { tone: "success" });
}

function openSaved(savedId: number): void {
  invokeDesktopChannel("document.openSaved", { savedId }).catch((error) =>
    reportErrorToast(error, { fallbackTitle: t.notOpened() }),
  );
}
