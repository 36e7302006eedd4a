/**
 * Writes a PDF in which each page is a picture. The browser could print the same file, but takes several times as long.
 */
import { roundTo } from "../../../../shared/index.ts";
import type { RenderedPage } from "../exporting/rendered-pages.ts";
import { assertPrintable } from "./limits.ts";
import { type PdfImage, pdfImageOf } from "./pdf-image.ts";

/** The height of a page: 7.5 inches. */
const PAGE_HEIGHT_PT = 540;
/** The number of pages that are compressed at once, which is the number of threads for that. */
const PAGES_AT_ONCE = 4;

const HEADER = Buffer.from("%PDF-1.4\n%\xe2\xe3\xcf\xd3\n", "latin1");
/**
 * The number of a page's object. Objects are numbered from 1: the catalogue, the page tree, the drawing commands that
 * all pages share, and then each page with its image.
 */
const pageObject = (index: number) => 4 + 2 * index;

/**
 * The file in parts. Each is created when the one before it was consumed, so that a long deck is never in memory as a
 * whole.
 */
export async function* picturePdf(pages: readonly RenderedPage[], ratio: number): AsyncGenerator<Uint8Array> {
  assertPrintable(pages.length, ratio);
  const offsets: number[] = [];
  let size = HEADER.length;
  yield HEADER;
  for await (const object of objectsOf(pages, ratio)) {
    offsets.push(size);
    for (const piece of [Buffer.from(`${offsets.length} 0 obj\n`), ...object, Buffer.from("\nendobj\n")]) {
      size += piece.length;
      yield piece;
    }
  }
  const count = offsets.length + 1;
  const entries = offsets.map((offset) => `${String(offset).padStart(10, "0")} 00000 n \n`);
  const table = `xref\n0 ${count}\n0000000000 65535 f \n${entries.join("")}`;
  yield Buffer.from(`${table}trailer\n<< /Size ${count} /Root 1 0 R >>\nstartxref\n${size}\n%%EOF\n`);
}

async function* objectsOf(pages: readonly RenderedPage[], ratio: number): AsyncGenerator<readonly Buffer[]> {
  const width = roundTo(ratio * PAGE_HEIGHT_PT, 3);
  const kids = pages.map((_, index) => `${pageObject(index)} 0 R`);
  yield [dictionary("/Type /Catalog /Pages 2 0 R")];
  yield [dictionary(`/Type /Pages /Count ${kids.length} /Kids [${kids.join(" ")}]`)];
  yield stream("", Buffer.from(`${width} 0 0 ${PAGE_HEIGHT_PT} 0 0 cm /Slide Do`));
  for (let at = 0; at < pages.length; at += PAGES_AT_ONCE) {
    const images = await Promise.all(pages.slice(at, at + PAGES_AT_ONCE).map((read) => read().then(pdfImageOf)));
    for (const [offset, image] of images.entries()) {
      yield [
        dictionary(
          `/Type /Page /Parent 2 0 R /MediaBox [0 0 ${width} ${PAGE_HEIGHT_PT}] /Contents 3 0 R`,
          `/Resources << /XObject << /Slide ${pageObject(at + offset) + 1} 0 R >> >>`,
        ),
      ];
      yield imageObject(image);
    }
  }
}

function imageObject({ width, height, data }: PdfImage): Buffer[] {
  const picture = `/Type /XObject /Subtype /Image /Width ${width} /Height ${height} /ColorSpace /DeviceRGB`;
  const coding = `/BitsPerComponent 8 /Filter /FlateDecode /DecodeParms << /Predictor 15 /Colors 3 /Columns ${width} >>`;
  return stream(`${picture} ${coding}`, data);
}

function dictionary(...entries: string[]): Buffer {
  return Buffer.from(`<< ${entries.join(" ")} >>`);
}

function stream(entries: string, data: Buffer): Buffer[] {
  const head = dictionary(entries, `/Length ${data.length}`);
  return [head, Buffer.from("\nstream\n"), data, Buffer.from("\nendstream")];
}
