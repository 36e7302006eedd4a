/** Exports slides that their page has drawn as a PDF file, or prints them. */
import { writeBytesAtomically } from "../../../../machine/index.ts";
import { spendExportGrant } from "../exporting/grants.ts";
import { withRenderedPages } from "../exporting/rendered-pages.ts";
import type { PlatformMethods } from "../platform/methods.ts";
import { runPrintJob } from "./job.ts";
import { picturePdf } from "./picture-pdf.ts";

export const printingMethods = {
  exportPdf(call, request) {
    const path = spendExportGrant(call.editor, "pdf", request.filePath);
    return withRenderedPages(call, "export-pdf", request, async (pages) => {
      await writeBytesAtomically(path, picturePdf(pages, request.widthPx / request.heightPx));
      call.editor.exportedFiles.add(path);
      return { ok: true, path };
    });
  },

  /**
   * In the result, `ok` means that the print dialog was shown and closed. The browser doesn't report whether the person
   * has printed.
   */
  printSlides(call, request) {
    const { host, editor } = call;
    const { widthPx, heightPx, layout = "full", notes, orientation, frame } = request;
    return withRenderedPages(call, "print", request, async (pages) => {
      const job = { pages, ratio: widthPx / heightPx, layout, notes, orientation, frame };
      await runPrintJob(host.options.app, editor.window, job);
      return { ok: true };
    });
  },
} satisfies PlatformMethods;
