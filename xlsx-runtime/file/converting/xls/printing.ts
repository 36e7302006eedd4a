/** Reads the page setup of a sheet. */
import { compact } from "../../../../shared/index.ts";
import type { HeaderFooter, PageMargins, PageSetup, PrintOptions, Worksheet } from "../../../book/index.ts";
import type { SheetReader } from "./layout.ts";
import { BIFF, type Fields } from "./records.ts";

/** The default margins, for sheets whose file has none. */
const MARGINS: PageMargins = { left: 0.75, right: 0.75, top: 1, bottom: 1, header: 0.5, footer: 0.5 };

const margin =
  (side: keyof PageMargins): SheetReader =>
  (record, sheet) => {
    sheet.pageMargins = { ...(sheet.pageMargins ?? MARGINS), [side]: record.f64() };
  };

const option =
  (name: keyof PrintOptions): SheetReader =>
  (record, sheet) => {
    if (record.u16() !== 0) sheet.printOptions = { ...sheet.printOptions, [name]: true };
  };

const edge =
  (name: keyof HeaderFooter): SheetReader =>
  (record, sheet) => {
    const text = record.left > 0 ? record.text() : "";
    if (text) sheet.headerFooter = { ...sheet.headerFooter, [name]: text };
  };

const breaks =
  (name: "rowBreaks" | "colBreaks"): SheetReader =>
  (record, sheet) => {
    for (let count = record.u16(); count > 0; count--) {
      sheet[name].push(record.u16());
      record.skip(4);
    }
  };

const IS_UPRIGHT = 0x02;
const IS_UNSET = 0x04;
const HAS_NO_ORIENTATION = 0x40;
const HAS_FIRST_PAGE = 0x80;

function readSetup(record: Fields, sheet: Worksheet): void {
  const [paperSize, scale, firstPage, fitToWidth, fitToHeight] = [
    record.u16(),
    record.u16(),
    record.i16(),
    record.u16(),
    record.u16(),
  ];
  const flags = record.u16();
  const [horizontalDpi, verticalDpi, header, footer] = [record.u16(), record.u16(), record.f64(), record.f64()];
  sheet.pageMargins = { ...(sheet.pageMargins ?? MARGINS), header, footer };
  const isFitted = sheet.pageSetup?.fitToPage;
  const fits = isFitted ? { fitToWidth, fitToHeight } : {};
  // If the sheet was never prepared for a printer, the record contains no paper size.
  const printed: PageSetup =
    flags & IS_UNSET
      ? {}
      : {
          paperSize,
          scale: isFitted || scale === 100 ? undefined : scale,
          horizontalDpi,
          verticalDpi,
          orientation: flags & HAS_NO_ORIENTATION ? undefined : flags & IS_UPRIGHT ? "portrait" : "landscape",
        };
  const firstPageNumber = flags & HAS_FIRST_PAGE ? firstPage : undefined;
  sheet.pageSetup = compact({ ...sheet.pageSetup, ...fits, ...printed, firstPageNumber });
}

function readSettings(record: Fields, sheet: Worksheet): void {
  const flags = record.u16();
  if (flags & 0x0100) sheet.pageSetup = { ...sheet.pageSetup, fitToPage: true };
  if (!(flags & 0x40)) sheet.options.summaryAbove = true;
  if (!(flags & 0x80)) sheet.options.summaryLeft = true;
}

/** The additional headers and footers of newer programs, for the first page and even pages. */
function readOtherEdges(record: Fields, sheet: Worksheet): void {
  const flags = record.skip(28).u16();
  const lengths = [record.u16(), record.u16(), record.u16(), record.u16()];
  const [evenHeader, evenFooter, firstHeader, firstFooter] = lengths.map((length) =>
    length > 0 ? record.text() : undefined,
  );
  const different = {
    differentOddEven: (flags & 1) !== 0 || undefined,
    differentFirst: (flags & 2) !== 0 || undefined,
  };
  if (!different.differentOddEven && !different.differentFirst) return;
  sheet.headerFooter = compact({
    ...sheet.headerFooter,
    ...different,
    evenHeader,
    evenFooter,
    firstHeader,
    firstFooter,
  });
}

export const PRINTING_READERS: ReadonlyMap<number, SheetReader> = new Map<number, SheetReader>([
  [BIFF.leftMargin, margin("left")],
  [BIFF.rightMargin, margin("right")],
  [BIFF.topMargin, margin("top")],
  [BIFF.bottomMargin, margin("bottom")],
  [BIFF.horizontalCenter, option("horizontalCentered")],
  [BIFF.verticalCenter, option("verticalCentered")],
  [BIFF.printHeadings, option("headings")],
  [BIFF.printGridLines, option("gridLines")],
  [BIFF.header, edge("oddHeader")],
  [BIFF.footer, edge("oddFooter")],
  [BIFF.horizontalPageBreaks, breaks("rowBreaks")],
  [BIFF.verticalPageBreaks, breaks("colBreaks")],
  [BIFF.setup, readSetup],
  [BIFF.sheetSettings, readSettings],
  [BIFF.headerFooter, readOtherEdges],
]);
