/** Renders pages as images, so that models can see what the text doesn't say. */
import { createCanvas } from "@napi-rs/canvas";
import type { PDFPageProxy } from "pdfjs-dist";
import type { AgentImage } from "../../../ai-core/index.ts";
import { withPdf } from "./opening.ts";

const PAGES_AT_ONCE = 6;
/** In pixels: the maximum length of a side. Models scale down larger images. */
const MAX_SIDE = 1568;
const JPEG_QUALITY = 85;

interface ShownPages {
  readonly images: AgentImage[];
  readonly numbers: readonly number[];
  readonly pageCount: number;
}

/** Renders the requested page, and the pages after it as long as they are scans. */
export function shownPages(bytes: Uint8Array, first: number): Promise<ShownPages> {
  return withPdf(bytes, {}, async (pdf) => {
    const images: AgentImage[] = [];
    const numbers: number[] = [];
    for (let number = first; number <= pdf.numPages && images.length < PAGES_AT_ONCE; number++) {
      const page = await pdf.getPage(number);
      if (images.length > 0 && (await hasText(page))) break;
      images.push({ base64: (await pictureOf(page)).toString("base64"), mime: "image/jpeg" });
      numbers.push(number);
      page.cleanup();
    }
    return { images, numbers, pageCount: pdf.numPages };
  });
}

/**
 * The minimum number of letters on a page that isn't a scan. Scans may contain a page number or the name of the
 * scanning program.
 */
const MIN_LETTERS = 50;

async function hasText(page: PDFPageProxy): Promise<boolean> {
  const { items } = await page.getTextContent();
  return items.reduce((count, item) => count + ("str" in item ? item.str.trim().length : 0), 0) > MIN_LETTERS;
}

async function pictureOf(page: PDFPageProxy): Promise<Buffer> {
  const natural = page.getViewport({ scale: 1 });
  const viewport = page.getViewport({ scale: MAX_SIDE / Math.max(natural.width, natural.height) });
  const canvas = createCanvas(Math.round(viewport.width), Math.round(viewport.height));
  // The engine draws on any canvas that has the browser's methods.
  await page.render({ canvas: canvas as unknown as HTMLCanvasElement, viewport }).promise;
  return canvas.encode("jpeg", JPEG_QUALITY);
}
