import { type ReactElement, useState } from "react";
import { type Command, Menu, type MenuEntry, toast } from "../../ui-kit/index.ts";
import { canSave, type DocumentFormat, saveDocument } from "./save-document.ts";
import { t } from "./texts.ts";

const FACES = {
  html: { label: t.html, running: t.exportingHtml, icon: "globe" },
  docx: { label: t.docx, running: t.exportingDocx, icon: "fileText" },
  pdf: { label: t.pdf, running: t.exportingPdf, icon: "filePdf" },
  md: { label: t.md, running: t.exportingMd, icon: "code" },
} as const;

interface ExportMenuProps<Format extends DocumentFormat> {
  readonly formats: readonly Format[];
  /**
   * Builds the file: its name without an extension, and its contents in the form that the desktop expects. Returns
   * undefined if the export was cancelled.
   */
  readonly build: (format: Format) => Promise<{ readonly name: string; readonly content: string } | undefined>;
  /** Renders the menu's button. `running` is the text for an export that is under way. */
  readonly trigger: (running: string | undefined) => ReactElement;
  /** Further entries for other ways of sharing. */
  readonly more?: readonly Command<unknown>[];
}

/** Offers to save messages as a file in one of several formats. */
export function ExportMenu<Format extends DocumentFormat>(props: ExportMenuProps<Format>) {
  const { formats, build, trigger, more = [] } = props;
  const [exporting, setExporting] = useState<Format>();
  async function run(format: Format) {
    setExporting(format);
    try {
      const file = await build(format);
      if (file) await saveDocument({ format, ...file }, t.exported());
    } catch (error) {
      console.warn("[export] failed", error);
      toast(t.notExported(), { tone: "error", title: t.exportFailed() });
    } finally {
      setExporting(undefined);
    }
  }
  const items: MenuEntry<unknown>[] = formats.filter(canSave).map(
    (format): Command<unknown> => ({
      id: `export.${format}`,
      label: exporting === format ? FACES[format].running : FACES[format].label,
      icon: FACES[format].icon,
      enabled: () => !exporting,
      run: () => run(format),
    }),
  );
  if (items.length > 0 && more.length > 0) items.push("separator");
  return <Menu items={[...items, ...more]} trigger={trigger(exporting && FACES[exporting].running())} />;
}
