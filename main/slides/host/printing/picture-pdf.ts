/** A PDF whose pages are one picture each. The browser prints the same file, but takes several times as long. */
import { roundTo } from "../../../../shared/index.ts";
import type { RenderedPage } from "../exporting/rendered-pages.ts";
import { assertPrintable } from "./limits.ts";
import { type PdfImage, pdfImageOf } from "./pdf-image.ts";

/** 7.5 inches, as on paper. */
const PAGE_HEIGHT_PT = 540;
/** As many as there are threads for compression. */
const PAGES_AT_ONCE = 4;

const HEADER = Buffer.from("%PDF-1.4\n%\xe2\xe3\xcf\xd3\n", "latin1");
/** Objects count from 1: the catalogue, the page tree, the drawing that all pages share, then each page and its image. */
const pageObject = (index: number) => 4 + 2 * index;

export async function buildPicturePdf(pages: readonly RenderedPage[], ratio: number): Promise<Uint8Array> {
  assertPrintable(pages.length, ratio);
  const images: PdfImage[] = [];
  for (let at = 0; at < pages.length; at += PAGES_AT_ONCE) {
    const some = pages.slice(at, at + PAGES_AT_ONCE);
    images.push(...(await Promise.all(some.map((read) => read().then(pdfImageOf)))));
  }
  const width = roundTo(ratio * PAGE_HEIGHT_PT, 3);
  const kids = images.map((_, index) => `${pageObject(index)} 0 R`);
  return fileOf([
    dictionary("/Type /Catalog /Pages 2 0 R"),
    dictionary(`/Type /Pages /Count ${kids.length} /Kids [${kids.join(" ")}]`),
    stream("", Buffer.from(`${width} 0 0 ${PAGE_HEIGHT_PT} 0 0 cm /Slide Do`)),
    ...images.flatMap((image, index) => [
      dictionary(
        `/Type /Page /Parent 2 0 R /MediaBox [0 0 ${width} ${PAGE_HEIGHT_PT}] /Contents 3 0 R`,
        `/Resources << /XObject << /Slide ${pageObject(index) + 1} 0 R >> >>`,
      ),
      imageObject(image),
    ]),
  ]);
}

function imageObject({ width, height, data }: PdfImage): Buffer {
  const picture = `/Type /XObject /Subtype /Image /Width ${width} /Height ${height} /ColorSpace /DeviceRGB`;
  const coding = `/BitsPerComponent 8 /Filter /FlateDecode /DecodeParms << /Predictor 15 /Colors 3 /Columns ${width} >>`;
  return stream(`${picture} ${coding}`, data);
}

function dictionary(...entries: string[]): Buffer {
  return Buffer.from(`<< ${entries.join(" ")} >>`);
}

function stream(entries: string, data: Buffer): Buffer {
  const head = dictionary(entries, `/Length ${data.length}`);
  return Buffer.concat([head, Buffer.from("\nstream\n"), data, Buffer.from("\nendstream")]);
}

function fileOf(objects: readonly Buffer[]): Buffer {
  const bodies = objects.map((object, index) =>
    Buffer.concat([Buffer.from(`${index + 1} 0 obj\n`), object, Buffer.from("\nendobj\n")]),
  );
  const size = objects.length + 1;
  let table = `xref\n0 ${size}\n0000000000 65535 f \n`;
  let offset = HEADER.length;
  for (const { length } of bodies) {
    table += `${String(offset).padStart(10, "0")} 00000 n \n`;
    offset += length;
  }
  const trailer = `trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${offset}\n%%EOF\n`;
  return Buffer.concat([HEADER, ...bodies, Buffer.from(table + trailer)]);
}
