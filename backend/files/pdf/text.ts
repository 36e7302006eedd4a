/** Reads a PDF's text, page by page and in reading order. */
import type { PDFPageProxy } from "pdfjs-dist";
import { inReadingOrder } from "./columns.ts";
import { drawingOf } from "./drawing.ts";
import { withFractions } from "./fractions.ts";
import { matrixOf } from "./geometry.ts";
import { linesOf, textOf } from "./lines.ts";
import { notesOf } from "./notes.ts";
import { withPdf } from "./opening.ts";
import { type Run, writingsOf } from "./runs.ts";
import { withoutStacks } from "./stacks.ts";
import { withStrikes } from "./strikes.ts";
import { withTables } from "./tables.ts";
import { ticksOf, withoutSides } from "./ticks.ts";
import { withWholeCells } from "./wrapped-cells.ts";

interface PageText {
  readonly words: string;
  readonly hasPictures: boolean;
}

/** Gives nothing when no page has any text. */
export function pdfText(bytes: Uint8Array): Promise<string | undefined> {
  return withPdf(bytes, { skipsPictures: true }, async (pdf) => {
    const pages: PageText[] = [];
    for (let number = 1; number <= pdf.numPages; number++) {
      const page = await pdf.getPage(number);
      pages.push(await pageText(page));
      page.cleanup();
    }
    if (pages.every(({ words }) => !words)) return undefined;
    return pages.map((page, at) => `## Page ${at + 1}\n${described(page, at + 1)}`).join("\n\n");
  });
}

function described({ words, hasPictures }: PageText, number: number): string {
  if (!words) return `(no text${hasPictures ? ", but a picture" : ""}: look at it with page ${number})`;
  return hasPictures ? `(has a large picture: look at it with page ${number})\n${words}` : words;
}

async function pageText(page: PDFPageProxy): Promise<PageText> {
  const { transform, width, height } = page.getViewport({ scale: 1 });
  const viewport = matrixOf(transform);
  const [main = { view: viewport, runs: [] }, ...others] = writingsOf(await page.getTextContent(), viewport);
  const { rules: drawn, pictures, shapes } = await drawingOf(page, main.view, width * height);
  const ticks = ticksOf(shapes, main.runs);
  const rules = withoutSides(drawn, ticks);
  const written = [
    ...withFractions(withStrikes(main.runs, rules), rules),
    ...ticks,
    ...(await notesOf(page, main.view)),
  ];
  const { level, upright } = withoutStacks(withTables(written, rules));
  const parts = [level, upright, ...others.map(({ runs }) => runs)].flatMap(partsOf);
  return { words: parts.join("\n\n"), hasPictures: pictures.length > 0 };
}

function partsOf(runs: readonly Run[]): string[] {
  return inReadingOrder(linesOf(runs)).map((lines) => textOf(withWholeCells(lines)));
}
