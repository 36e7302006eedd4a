/** Reads a PDF's text, page by page and in reading order. */
import type { PDFPageProxy } from "pdfjs-dist";
import { withBareTables } from "./bare-tables.ts";
import { chartsOf } from "./charts.ts";
import { inReadingOrder } from "./columns.ts";
import { withoutCovered } from "./covered.ts";
import { isInRow, type Sheet, withWholeRows } from "./cut-rows.ts";
import { areChinese, withFilledGaps, withSingleAmounts, withSingleCells, withWholeWords } from "./cutting.ts";
import { withWholeNumbers } from "./digit-boxes.ts";
import { type Drawn, doubtOf } from "./doubts.ts";
import { drawingOf } from "./drawing.ts";
import { withNearHeadings } from "./far-headings.ts";
import { withFractions } from "./fractions.ts";
import { type Box, boxOf, isWithin, type Matrix, matrixOf } from "./geometry.ts";
import { withoutSpread } from "./justified.ts";
import { type PlacesIn, placesOn } from "./letter-places.ts";
import { widthOf } from "./letters.ts";
import { linesOf, textOf } from "./lines.ts";
import { notesOf } from "./notes.ts";
import { missingRules } from "./open-tables.ts";
import { withPdf } from "./opening.ts";
import { smallShapes, thinBoxes } from "./outlines.ts";
import { respaced } from "./recognised.ts";
import { type Run, writingsOf } from "./runs.ts";
import { Letterhead, wholePictures, withPictures } from "./small-pictures.ts";
import { withoutStacks } from "./stacks.ts";
import { withStrikes } from "./strikes.ts";
import { gridsOf, withTables } from "./tables.ts";
import { ticksOf, withoutSides } from "./ticks.ts";
import { withWholeAmounts } from "./torn-figures.ts";
import { LineEnds } from "./torn-words.ts";
import { withoutTurnedCells } from "./turned.ts";
import { withUnderlines } from "./underlines.ts";
import { withWholeCells } from "./wrapped-cells.ts";

/** A page whose tables aren't converted to text yet, since their last row may continue on the next page. */
interface ReadPage extends Sheet {
  /** The texts with other directions of reading. */
  readonly turned: readonly (readonly Run[])[];
  readonly drawn: Drawn;
  readonly placesIn: PlacesIn;
}

interface PageText {
  readonly words: string;
  /** The reason why the text may not contain everything that the page shows. */
  readonly doubt: string | undefined;
}

/** The minimum size of a large picture, relative to the page. Models are told to look at pages with such pictures. */
const LARGE_SHARE = 0.1;
const NAME_SIZE = 10;
/**
 * The maximum number of small pictures that are named. A page with more is illustrated, and the names would only be
 * distracting.
 */
const MAX_NAMED = 6;
/** The maximum time for reading a PDF. Whoever requested the text gives up after a minute. */
const MAX_MS = 40_000;

/**
 * The text of each page. Undefined if no page has any. If all pages would take too long, only the first ones are read.
 */
export function pdfText(bytes: Uint8Array, longest = MAX_MS): Promise<string | undefined> {
  return withPdf(bytes, { skipsPictures: true }, async (pdf) => {
    const pages: PageText[] = [];
    const letterhead = new Letterhead();
    const lineEnds = new LineEnds();
    const end = performance.now() + longest;
    let open: ReadPage[] = [];
    const textIn = (page: ReadPage) => textOfPage(page, lineEnds.words);
    const hasTime = () => performance.now() < end;
    for (let number = 1; number <= pdf.numPages && (number === 1 || hasTime()); number++) {
      const page = await pdf.getPage(number);
      open.push(await readPage(page, letterhead, lineEnds));
      page.cleanup();
      if (isInRow(open)) continue;
      open = withWholeRows(open);
      pages.push(...open.splice(0, open.length - 1).map(textIn));
    }
    pages.push(...withWholeRows(open).map(textIn));
    if (pages.every(({ words }) => !words)) return undefined;
    const texts = pages.map((page, at) => `## Page ${at + 1}\n${described(page, at + 1)}`);
    const left = pdf.numPages - pages.length;
    if (left > 0) texts.push(`(${left} more pages, which take too long to read: look at one with its page number)`);
    return texts.join("\n\n");
  });
}

function described({ words, doubt }: PageText, number: number): string {
  if (!words) return `(no text${doubt ? ", but a picture" : ""}: look at it with page ${number})`;
  return doubt ? `(${doubt}: look at it with page ${number})\n${words}` : words;
}

async function readPage(page: PDFPageProxy, letterhead: Letterhead, lineEnds: LineEnds): Promise<ReadPage> {
  const { transform, width, height } = page.getViewport({ scale: 1 });
  const viewport = matrixOf(transform);
  const drawing = await drawingOf(page);
  const { letters, outlines, isTextHidden } = drawing;
  const content = withoutCovered(await page.getTextContent(), letters);
  const [main = { view: viewport, runs: [] }, ...others] = writingsOf(content, viewport);
  const widths = new Map(letters.map((letter) => [letter.text, widthOf(letter)]));
  const placesIn = placesOn(letters, main.view, widths);
  const charts = placedIn(main.view, chartsOf(drawing));
  const isInChart = (box: Box) => charts.some((chart) => isWithin(box, chart));
  const drawn = thinBoxes(outlines, main.view).filter((rule) => !isInChart(rule));
  const spaced = isTextHidden ? respaced(main.runs) : withoutSpread(main.runs, letters, drawn, main.view);
  const words = withWholeWords(withSingleCells(withSingleAmounts(spaced, placesIn), placesIn), areChinese);
  const read = lineEnds.marked(withFilledGaps(words, placesIn), letters, main.view);
  const ticks = ticksOf(smallShapes(outlines, main.view), read);
  const { runs, rules } = withWholeNumbers(read, withoutSides(drawn, ticks), placesIn);
  const notes = await notesOf(page, main.view);
  const struck = withStrikes(runs, [...rules, ...notes.strikes], placesIn);
  const underlined = withUnderlines(struck, rules, placesIn);
  const written = [...withFractions(underlined.runs, rules), ...ticks, ...notes.fields];

  const isLarge = ({ left, top, right, bottom }: Box) => (right - left) * (bottom - top) > LARGE_SHARE * width * height;
  const pictures = wholePictures(drawing.pictures, main.view);
  const small = letterhead.newOf(
    pictures.filter((picture) => !isLarge(picture)),
    height,
  );
  const hasManyPictures = small.length > MAX_NAMED;
  const named = hasManyPictures || written.length === 0 ? [] : small.map((box) => ({ ...box, name: "[picture]" }));

  const coloured = placedIn(main.view, drawing.areas).filter((area) => !isInChart(area));
  const ruled = gridsOf([...underlined.rules, ...missingRules(underlined.rules, coloured, runs)]);
  const grids = withBareTables(ruled, written, widths);
  const turned = withoutTurnedCells(main.view, others, grids);
  return {
    runs: [
      ...withPictures([...written, ...notes.comments], [...named, ...notes.pictures]),
      ...charts.map(nameOf),
      ...turned.inCells,
    ],
    grids,
    turned: turned.others,
    placesIn,
    drawn: {
      letters,
      hasLargePicture: pictures.some(isLarge),
      hasChart: charts.length > 0,
      hasManyPictures,
      isTextHidden,
    },
  };
}

function textOfPage({ runs, grids, turned, drawn, placesIn }: ReadPage, known: ReadonlySet<string>): PageText {
  const { level, upright } = withoutStacks(withWholeAmounts(withTables(runs, grids, known, placesIn)));
  const words = [level, upright, ...turned].flatMap(partsOf).join("\n\n");
  return { words, doubt: doubtOf(words, drawn) };
}

function placedIn(view: Matrix, boxes: readonly Box[]): Box[] {
  return boxes.map(({ left, top, right, bottom }) => boxOf(view, left, top, right, bottom));
}

/** The name of a chart, which is on a line of its own above the labels. */
function nameOf({ left, top, right }: Box): Run {
  return { text: "[chart]", left, right, baseline: top, size: NAME_SIZE, isBlock: true };
}

function partsOf(runs: readonly Run[]): string[] {
  return inReadingOrder(linesOf(runs)).map((lines) => textOf(withNearHeadings(withWholeCells(lines))));
}
