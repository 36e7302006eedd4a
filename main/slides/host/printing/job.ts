/** Prints a document in a hidden page. The page's session and its addresses only exist during the print job. */
import { randomBytes } from "node:crypto";
import type { DesktopApp, DesktopPage, DesktopWindow, SchemeHandler } from "@quorvel/desktop";
import { imageType } from "../../../../machine/index.ts";
import { buildPrintDocumentHtml, type PrintDocumentOptions } from "../../../../pptx-runtime/contract/index.ts";
import { ended, withDeadline } from "../../../../shared/index.ts";
import type { RenderedPage } from "../exporting/rendered-pages.ts";
import { assertPrintable } from "./limits.ts";

interface PrintJobOptions extends Omit<PrintDocumentOptions, "srcs" | "preview"> {
  readonly pages: readonly RenderedPage[];
}

const PRINT_SCHEME = "quorvel-pptx-print";
const READY_TIMEOUT_MS = 30_000;
const READY_TIMEOUT_PER_PAGE_MS = 200;

const POLICY = `default-src 'none'; img-src ${PRINT_SCHEME}:; style-src 'unsafe-inline'`;

/** A script that waits for the fonts and the pictures. It doesn't wait for a frame, since hidden pages draw none. */
const IS_READY = "document.fonts.ready.then(() => [...document.images].every((image) => image.naturalWidth > 0))";

/**
 * Prints. Resolves when the print dialog has closed. The view is hidden, and only needed so that the dialog opens above
 * `owner`.
 */
export async function runPrintJob(app: DesktopApp, owner: DesktopWindow, job: PrintJobOptions): Promise<void> {
  assertPrintable(job.pages.length, job.ratio);
  for (const read of job.pages) if (imageType(await read()) !== "png") throw new Error("PRINT_PAGE_NOT_PNG");

  const base = `${PRINT_SCHEME}://job/${randomBytes(32).toString("base64url")}/`;
  const session = app.session(`${PRINT_SCHEME}-${randomBytes(16).toString("hex")}`);
  session.handleScheme(PRINT_SCHEME, jobHandler(base, job));
  let page: DesktopPage | undefined;
  try {
    page = owner.createView({ session }).page;
    const limit = READY_TIMEOUT_MS + job.pages.length * READY_TIMEOUT_PER_PAGE_MS;
    await withDeadline(loadDocument(page, `${base}document`), limit, () => {
      throw new Error("PRINT_READY_TIMEOUT");
    });
    await page.print();
  } finally {
    page?.close();
    session.unhandleScheme(PRINT_SCHEME);
    await ended(session.clearStorage());
  }
}

async function loadDocument(page: DesktopPage, address: string): Promise<void> {
  const isReady = await new Promise((resolve, reject) => {
    page.once("renderer-gone", ({ reason }) => reject(new Error(`PRINT_RENDERER_GONE:${reason}`)));
    page
      .load(address)
      .then(() => page.evaluate(IS_READY))
      .then(resolve, reject);
  });
  if (isReady !== true) throw new Error("PRINT_PAGE_RESOURCE_INVALID");
}

function jobHandler(base: string, { pages, ...options }: PrintJobOptions): SchemeHandler {
  const pictures = new Map(pages.map((read, index) => [`${base}page/${index}`, read]));
  // The addresses are relative, which avoids a redirect for each picture.
  const html = buildPrintDocumentHtml({ ...options, srcs: pages.map((_, index) => `page/${index}`) });
  return async ({ method, url }) => {
    if (method !== "GET" && method !== "HEAD") return answer(405, null, { Allow: "GET, HEAD" });
    if (url === `${base}document`) {
      return answer(200, html, { "Content-Type": "text/html; charset=utf-8", "Content-Security-Policy": POLICY });
    }
    const read = pictures.get(url);
    return read ? answer(200, new Uint8Array(await read()), { "Content-Type": "image/png" }) : answer(404, null);
  };
}

function answer(status: number, body: string | Uint8Array<ArrayBuffer> | null, headers = {}): Response {
  const always = { "Cache-Control": "no-store", "X-Content-Type-Options": "nosniff" };
  return new Response(body, { status, headers: { ...always, ...headers } });
}
