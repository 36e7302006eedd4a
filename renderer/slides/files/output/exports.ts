/** The slides that a show would present, as one PDF file or as a picture each. */
import type { RenderSlide } from "../../../../pptx-runtime/contract/index.ts";
import { fileNameOf } from "../../../../shared/index.ts";
import { defineMessages, toast } from "../../../ui-kit/index.ts";
import { api, type EditorCommand, editor, reportFailure, runtime, setStatus } from "../../editor/index.ts";
import { preparePages, withSettledSlides } from "./prepare-pages.tsx";
import { reasonOf } from "./reasons.ts";

const t = defineMessages({
  exportPdf: ["导出为 PDF…", "Export as PDF…"],
  exportImages: ["导出为图片…", "Export as Pictures…"],
  appExportNoSlides: ["没有可导出的幻灯片。隐藏的幻灯片不会导出。", "Nothing to export. Hidden slides are left out."],
  appExportImagesProgress: ["正在导出 {count} 张图片…", "Exporting {count} pictures…"],
  appExportImagesDone: ["已导出 {count} 张图片到 {dir}", "Exported {count} pictures to {dir}"],
  appExportImagesFailed: ["导出图片失败：{error}", "Could not export the pictures: {error}"],
  appExportPdfProgress: ["正在导出 PDF…", "Exporting the PDF…"],
  appExportPdfDone: ["已导出 PDF：{path}", "Exported the PDF to {path}"],
  appExportPdfFailed: ["导出 PDF 失败：{error}", "Could not export the PDF: {error}"],
  pdfSaved: ["已导出“{name}”", "Exported {name}"],
  imagesSaved: ["已导出 {count} 张图片", "Exported {count} pictures"],
  open: ["打开", "Open"],
  openFolder: ["打开所在文件夹", "Open its folder"],
  notOpened: ["无法打开，文件可能已被移动或删除", "It could not be opened. It may have been moved or deleted"],
  cancelled: ["已取消导出", "The export was cancelled"],
});

type Slides = readonly [RenderSlide, ...RenderSlide[]];

function baseName(): string {
  return fileNameOf(editor.getState().path).replace(/\.pptx$/i, "") || "presentation";
}

function exportVisible(work: (slides: Slides) => Promise<void>, failed: typeof t.appExportPdfFailed): Promise<void> {
  return withSettledSlides(async (slides) => {
    const [first, ...others] = slides.filter((slide) => !slide.hidden);
    if (!first) return reportFailure(t.appExportNoSlides());
    await work([first, ...others]).catch((error) => reportFailure(failed({ error: reasonOf(error) })));
  });
}

/**
 * Shows that the main process is writing, which can no longer be stopped, and then the result. If the answer is neither
 * good nor an error, the person has declined.
 */
async function report<Answer extends { ok: boolean; error?: string }>(
  writing: Promise<Answer>,
  progress: string,
  done: (answer: Answer) => void,
): Promise<void> {
  setStatus(progress);
  const answer = await writing;
  if (answer.error) throw new Error(answer.error);
  if (answer.ok) done(answer);
  else setStatus(t.cancelled());
}

function offerToOpen(message: string, path: string, how: "file" | "folder"): void {
  const run = () =>
    void runtime.openExported(path, how).then((opened) => opened || reportFailure(t.notOpened()), reportFailure);
  toast(message, { tone: "success", action: { label: how === "file" ? t.open() : t.openFolder(), run } });
}

async function writeImages(slides: Slides): Promise<void> {
  const dir = await api.pickExportDir();
  if (!dir) return;
  const progress = t.appExportImagesProgress({ count: slides.length });
  const pages = await preparePages("export-images", slides, progress);
  if (!pages) return setStatus(t.cancelled());
  const writing = runtime.commitExportImages({ dir, baseName: baseName(), ...pages });
  await report(writing, progress, ({ paths = [] }) => {
    const count = paths.length;
    setStatus(t.appExportImagesDone({ count, dir }));
    if (paths[0] !== undefined) offerToOpen(t.imagesSaved({ count }), paths[0], "folder");
  });
}

async function writePdf(slides: Slides): Promise<void> {
  const filePath = await api.pickExportPdfPath(`${baseName()}.pdf`);
  if (!filePath) return;
  const pages = await preparePages("export-pdf", slides, t.appExportPdfProgress());
  if (!pages) return setStatus(t.cancelled());
  const [{ widthPx, heightPx }] = slides;
  const writing = runtime.commitExportPdf({ filePath, widthPx, heightPx, ...pages });
  await report(writing, t.appExportPdfProgress(), ({ path = "" }) => {
    setStatus(t.appExportPdfDone({ path }));
    offerToOpen(t.pdfSaved({ name: fileNameOf(path) }), path, "file");
  });
}

export const exportPdf: EditorCommand = {
  id: "file.exportPdf",
  label: t.exportPdf,
  icon: "filePdf",
  run: () => exportVisible(writePdf, t.appExportPdfFailed),
};

export const exportImages: EditorCommand = {
  id: "file.exportImages",
  label: t.exportImages,
  icon: "fileImage",
  run: () => exportVisible(writeImages, t.appExportImagesFailed),
};
