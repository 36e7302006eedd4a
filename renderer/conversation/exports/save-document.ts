import type { DesktopPayload } from "../../../shared/desktop/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { downloadInBrowser, invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";

type SavedDocument = DesktopPayload<"document.save">;
export type DocumentFormat = SavedDocument["format"];

const MEDIA_TYPES: Partial<Record<DocumentFormat, string>> = { html: "text/html", md: "text/markdown" };

/** Only the desktop prints, and asks where to save. A browser puts texts among its downloads. */
export function canSave(format: DocumentFormat): boolean {
  return isDesktopApp() || MEDIA_TYPES[format] !== undefined;
}

/** Says `done` once the file is there, and offers to open it. Nothing is said when the person cancels. */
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
