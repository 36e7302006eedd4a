/** Getting drawn slides to the main process. */
import type { IngressKind, ResourceIngressHandle } from "../../../../pptx-runtime/contract/index.ts";
import { errorMessage, sumOf } from "../../../../shared/index.ts";
import { pictureOfFile } from "../../drawing/index.ts";
import { runtime } from "../../editor/index.ts";

export type PagesKind = Extract<IngressKind, "export-images" | "export-pdf" | "print">;
export type SentPages = { readonly streamToken: string } | { readonly pngsBase64: string[] };

export const MAX_PAGES = 1000;

/** The spool takes nothing on a disk that is nine tenths full, which is no reason not to export. */
const SPOOL_REFUSED = "RESOURCE_STREAM_DISK_RESERVATION_FAILED";

/** The pages as a request names them. */
export async function sendPages(kind: PagesKind, pages: readonly Blob[], signal: AbortSignal): Promise<SentPages> {
  try {
    return { streamToken: (await uploadRenderedPages(kind, pages, signal)).token };
  } catch (error) {
    if (errorMessage(error) !== SPOOL_REFUSED) throw error;
    const pictures = await Promise.all(pages.map((page) => pictureOfFile(new File([page], "page.png"))));
    return { pngsBase64: pictures.map(({ base64 }) => base64) };
  }
}

async function uploadRenderedPages(
  kind: PagesKind,
  pages: readonly Blob[],
  signal: AbortSignal,
): Promise<ResourceIngressHandle> {
  if (pages.length < 1 || pages.length > MAX_PAGES) throw new TypeError("Rendered page count is invalid");
  const declaredBytes = sumOf(pages.map(({ size }) => size));
  const upload = await runtime.openResourceIngress({ kind, resourceCount: pages.length, declaredBytes });
  try {
    for (const [index, page] of pages.entries()) {
      await upload.writeResource(index, await page.arrayBuffer());
      signal.throwIfAborted();
    }
    await upload.complete();
    return upload;
  } catch (error) {
    upload.abort();
    throw error;
  }
}
