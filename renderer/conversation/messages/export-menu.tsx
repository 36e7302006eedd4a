import { useContext, useState } from "react";
import { exportMessage, plainMessageText, RichContentProvider } from "../../rich-content/index.ts";
import { type Command, IconButton, Menu, Spinner, toast } from "../../ui-kit/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";
import { findThread, threadTitle } from "../threads/index.ts";
import { t } from "./texts.ts";

const FORMATS = [
  { format: "docx", label: t.exportWord, running: t.exportingWord, icon: "fileText" },
  { format: "pdf", label: t.exportPdf, running: t.exportingPdf, icon: "filePdf" },
] as const;
type Format = (typeof FORMATS)[number]["format"];

/** The answer's first heading, or else the thread's name. */
function titleOf(threadId: string, content: string): string {
  const heading = /^#{1,6}\s+(.+)$/m.exec(plainMessageText(content))?.[1]?.replace(/[*_`#]/g, "");
  return heading?.trim() || threadTitle(findThread(threadId));
}

/** An answer as a file of its own. Only the desktop can make a PDF and ask where to save. */
export function ExportMenu({ threadId, content }: { readonly threadId: string; readonly content: string }) {
  const { fileUrl, basePath } = useContext(RichContentProvider);
  const [exporting, setExporting] = useState<Format>();
  if (!isDesktopApp()) return null;

  async function run(format: Format) {
    setExporting(format);
    try {
      const name = titleOf(threadId, content);
      const file = await exportMessage(format, { content, title: name, fileUrl, basePath });
      const { cancelled } = await invokeDesktopChannel("document.save", { format, name, content: file });
      if (!cancelled) toast(t.exported(), { tone: "success" });
    } catch (error) {
      console.warn("[export] failed", error);
      toast(t.notExported(), { tone: "error", title: t.exportFailed() });
    } finally {
      setExporting(undefined);
    }
  }
  const items = FORMATS.map(
    ({ format, label, running, icon }): Command<unknown> => ({
      id: `message.export.${format}`,
      label: exporting === format ? running : label,
      icon,
      enabled: () => !exporting,
      run: () => run(format),
    }),
  );
  const trigger = (
    <IconButton
      icon={exporting ? <Spinner decorative size={14} /> : "export"}
      size="sm"
      label={FORMATS.find(({ format }) => format === exporting)?.running() ?? t.export()}
    />
  );
  return <Menu items={items} trigger={trigger} />;
}
