/** Converts the print layout of a view to a PDF file. */
import { randomBytes } from "node:crypto";
import { join } from "node:path";
import { captureDiskStamp, FileReplaceGuard, unlessMissing } from "../../../machine/index.ts";
import { compact, ended } from "../../../shared/index.ts";
import {
  printableHtml,
  type WorkbookExportPdfRequest,
  type WorkbookExportPdfResult,
  workbookExportPdfRequestSchema,
} from "../../../shared/workbook/index.ts";
import { requireRuntime } from "../state/runtime.ts";
import type { SheetsView } from "../state/view.ts";

const SCHEME = "quorvel-xlsx-print";
const POLICY = "default-src 'none'; img-src data:; style-src 'unsafe-inline'; font-src data:";

export async function exportPdf(view: SheetsView, given: unknown): Promise<WorkbookExportPdfResult> {
  const request = workbookExportPdfRequestSchema.parse(given);
  const { dialogs, paths } = requireRuntime().options.app;
  const folder = view.bound?.file.path;
  const name = request.fileName.replace(/(\.pdf)?$/i, ".pdf");
  const path = await dialogs.showSaveDialog(
    {
      title: "导出 PDF",
      defaultPath: folder === undefined ? join(paths.documents, name) : join(folder, "..", name),
      filters: [{ name: "PDF", extensions: ["pdf"] }],
    },
    view.window,
  );
  if (path === undefined) return { canceled: true };
  view.work++;
  try {
    const expectedStamp = await unlessMissing(captureDiskStamp(path));
    const guard = new FileReplaceGuard();
    const bytes = await printToPdf(request);
    await guard.commit(await guard.prepare(compact({ targetPath: path, expectedStamp, bytes })));
  } finally {
    view.work--;
  }
  view.exportedPdfs.add(path);
  return { canceled: false, path };
}

/** Opens a PDF that the view has exported. Other paths are refused. */
export async function openExportedPdf({ exportedPdfs }: SheetsView, path: unknown): Promise<boolean> {
  if (typeof path !== "string" || !exportedPdfs.has(path)) throw new Error("This view has not exported such a file.");
  return (await requireRuntime().options.app.system.openPath(path)).ok;
}

/** The page has an opaque origin, in which no scripts run and no files are loaded. */
async function printToPdf(request: WorkbookExportPdfRequest): Promise<Uint8Array> {
  const { app } = requireRuntime().options;
  const session = app.session(`${SCHEME}-${randomBytes(16).toString("hex")}`);
  const address = `${SCHEME}://job/${randomBytes(32).toString("base64url")}`;
  const headers = { "Content-Type": "text/html; charset=utf-8", "Content-Security-Policy": POLICY };
  const html = printableHtml(request);
  session.handleScheme(SCHEME, ({ url }) =>
    url === address ? new Response(html, { headers }) : new Response(null, { status: 404 }),
  );
  const page = await app.createOffscreenPage({ session });
  try {
    await page.load(address);
    await page.evaluate("document.fonts.ready.then(() => true)");
    return await page.printToPdf();
  } finally {
    page.close();
    session.unhandleScheme(SCHEME);
    await ended(session.clearStorage());
  }
}
