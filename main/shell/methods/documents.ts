/** Saves documents that a page has written, where the person chooses. PDFs are printed from a hidden page. */
import { randomUUID } from "node:crypto";
import type { DesktopApp } from "@quorvel/desktop";
import { type DesktopHandlers, failure, ok } from "../../../shared/desktop/index.ts";
import { ended, errorMessage, withDeadline } from "../../../shared/index.ts";
import type { ShellHost } from "../host.ts";

const FORMATS = { html: "网页", md: "Markdown 文档", docx: "Word 文档", pdf: "PDF 文档" } as const;
/**
 * The maximum length of a file name. File systems allow 255 bytes, a Chinese character takes three, and the file has a
 * longer temporary name while it is written.
 */
const NAME_MAX_LENGTH = 60;
const PRINT_SCHEME = "quorvel-print";
const PRINT_MS = 60_000;
/**
 * The security policy of a document. It contains everything that it shows, so it can neither run scripts nor load
 * anything.
 */
const POLICY = "default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:";

export function documentHandlers({ app, mainWindow }: ShellHost): DesktopHandlers<"document"> {
  const saved: string[] = [];
  return {
    async "document.save"({ format, name, content }) {
      const path = await app.dialogs.showSaveDialog(
        { defaultPath: documentFileName(name, format), filters: [{ name: FORMATS[format], extensions: [format] }] },
        mainWindow.getMainWindow(),
      );
      if (!path) return ok({ cancelled: true });
      try {
        const bytes =
          format === "pdf"
            ? await printHtml(app, content)
            : Buffer.from(content, format === "docx" ? "base64" : "utf8");
        const { writeBytesAtomically } = await import("../../../machine/index.ts");
        await writeBytesAtomically(path, bytes);
        return ok({ cancelled: false, savedId: saved.push(path) - 1 });
      } catch (error) {
        return failure("SAVE_FAILED", errorMessage(error));
      }
    },
    async "document.openSaved"({ savedId }) {
      const opened = await app.system.openPath(saved[savedId] ?? "");
      return opened.ok ? ok() : failure("OPEN_FAILED", opened.message);
    },
  };
}

export function documentFileName(name: string, format: keyof typeof FORMATS): string {
  const safe = name
    .replace(/[\\/:*?"<>|\p{Cc}]/gu, " ")
    .replace(/\s+/g, " ")
    .replace(/^[. ]+/, "");
  return `${
    [...safe]
      .slice(0, NAME_MAX_LENGTH)
      .join("")
      .replace(/[. …]+$/, "") || "Lumaro"
  }.${format}`;
}

async function printHtml(app: DesktopApp, html: string): Promise<Uint8Array> {
  const session = app.session(`${PRINT_SCHEME}-${randomUUID()}`);
  const headers = { "Content-Type": "text/html; charset=utf-8", "Content-Security-Policy": POLICY };
  session.handleScheme(PRINT_SCHEME, () => new Response(html, { headers }));
  const page = await app.createOffscreenPage({ session });
  try {
    const printed = page
      .load(`${PRINT_SCHEME}://document/`)
      .then(() => page.evaluate("document.fonts.ready.then(() => true)"))
      .then(() => page.printToPdf());
    return await withDeadline(printed, PRINT_MS, () => {
      throw new Error("The document took too long to print");
    });
  } finally {
    page.close();
    session.unhandleScheme(PRINT_SCHEME);
    await ended(session.clearStorage());
  }
}
