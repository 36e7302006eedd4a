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
import { cellAt, type Grid, gridsOf } from "./grids.ts";
import { withoutSpread, withWholeLines } from "./justified.ts";
import { type PlacesIn, placesOn } from "./letter-places.ts";
import type { Widths } from "./letter-widths.ts";
import { widthOf } from "./letters.ts";
import { linesOf, textOf } from "./lines.ts";
import { notesOf } from "./notes.ts";
import { missingRules } from "./open-tables.ts";
import { withPdf } from "./opening.ts";
import { smallShapes, thinBoxes } from "./outlines.ts";
import { type Edges, edgesOf, marginsOf } from "./page-margins.ts";
import { respaced } from "./recognised.ts";
import { type Run, type Writing, writingsOf } from "./runs.ts";
import { withSigns } from "./signs.ts";
import { Letterhead, picturesOf, withPictures } from "./small-pictures.ts";
import { withoutStacks } from "./stacks.ts";
import { withStrikes } from "./strikes.ts";
import { withTables } from "./tables.ts";
import { inTaggedColumns, type TaggedColumns, taggedColumnsOf } from "./tagged-columns.ts";
import { isInTagged, type TaggedTable, taggedTablesOf, withTaggedTables } from "./tagged-tables.ts";
import { Structure, taggedTextsOn } from "./tags.ts";
import { ticksOf, withoutSides } from "./ticks.ts";
import { withWholeAmounts } from "./torn-figures.ts";
import { LineEnds } from "./torn-words.ts";
import { withoutTurnedCells } from "./turned.ts";
import { withUnderlines } from "./underlines.ts";
import { withWholeCells } from "./wrapped-cells.ts";

/** A page whose tables without ruling lines aren't found yet, since the next page shows which lines are its footer. */
interface DrawnPage {
  readonly view: Matrix;
  /** All texts. `written` doesn't contain the comments and the names of pictures. */
  readonly runs: readonly Run[];
  readonly written: readonly Run[];
  readonly edges: Edges;
  readonly ruled: readonly Grid[];
  readonly tagged: readonly TaggedTable[];
  readonly columns: TaggedColumns;
  readonly charts: readonly Box[];
  /** The texts with other directions of reading. */
  readonly others: readonly Writing[];
  readonly drawn: Drawn;
  readonly widths: Widths;
  readonly placesIn: PlacesIn;
}

/** A page whose tables aren't converted to text yet, since their last row may continue on the next page. */
interface ReadPage extends Sheet {
  readonly header: readonly Run[];
  readonly footer: readonly Run[];
  readonly columns: TaggedColumns;
  /** The texts with other directions of reading that aren't in a table. */
  readonly turned: readonly (readonly Run[])[];
  readonly drawn: Drawn;
  readonly placesIn: PlacesIn;
}

interface PageText {
  readonly words: string;
  /** The reason why the text may not contain everything that the page shows. */
  readonly doubt: string | undefined;
}

const NAME_SIZE = 10;
/** The maximum time for reading a part of a long PDF. Whoever requested the text gives up after a minute. */
const MAX_MS = 10_000;

export interface PdfText {
  /** Undefined if no page has any text. */
  readonly text: string | undefined;
  /** The pages that are still to be read. Absent if all were read in time. */
  readonly rest?: Rest;
}

/** The state of reading a long PDF in parts: the next page, and what the earlier pages reveal. */
export interface Rest {
  readonly nextPage: number;
  readonly lineEnds: Pick<LineEnds, "words" | "areSpacesWritten">;
  readonly insertionInks: ReadonlySet<string>;
}

/** The text of each page, or of each page in `rest`. */
export function pdfText(bytes: Uint8Array, rest?: Rest, longest = MAX_MS): Promise<PdfText> {
  // The rest begins with a page that was read before, since the next one shows its footer and may go on with its last row.
  const known = rest ? 1 : 0;
  const first = (rest?.nextPage ?? 1) - known;
  return withPdf(bytes, { skipsPictures: true }, async (pdf) => {
    const pages: PageText[] = [];
    const structure = new Structure();
    const letterhead = new Letterhead();
    const lineEnds = new LineEnds(rest?.lineEnds);
    const insertionInks = new Set(rest?.insertionInks);
    const end = performance.now() + longest;
    const textIn = (page: ReadPage) => textOfPage(page, lineEnds.words);
    let open: ReadPage[] = [];
    const add = (page: DrawnPage, before: DrawnPage | undefined, after: DrawnPage | undefined) => {
      open.push(withTablesFound(page, before, after));
      if (isInRow(open)) return;
      open = withWholeRows(open);
      pages.push(...open.splice(0, open.length - 1).map(textIn));
    };
    let [before, last]: (DrawnPage | undefined)[] = [];
    for (let number = first; number <= pdf.numPages; number++) {
      if (pages.length > known && performance.now() > end) break;
      const page = await pdf.getPage(number);
      const next = await readPage(page, structure, letterhead, lineEnds, insertionInks);
      page.cleanup();
      if (last) add(last, before, next);
      [before, last] = [last, next];
      if (number < pdf.numPages) continue;
      add(next, before, undefined);
      pages.push(...withWholeRows(open).map(textIn));
    }
    if (!rest && pages.every(({ words }) => !words)) return { text: undefined };
    const texts = pages.map((page, at) => `## Page ${first + at}\n${described(page, first + at)}`).slice(known);
    const nextPage = first + pages.length;
    if (nextPage > pdf.numPages) return { text: texts.join("\n\n") };
    const { words, areSpacesWritten } = lineEnds;
    return {
      text: `${texts.join("\n\n")}\n\n`,
      rest: { nextPage, lineEnds: { words, areSpacesWritten }, insertionInks },
    };
  });
}

function described({ words, doubt }: PageText, number: number): string {
  if (!words) return `(no text${doubt ? ", but a picture" : ""}: look at it with page ${number})`;
  return doubt ? `(${doubt}: look at it with page ${number})\n${words}` : words;
}

async function readPage(
  page: PDFPageProxy,
  structure: Structure,
  letterhead: Letterhead,
  lineEnds: LineEnds,
  insertionInks: Set<string>,
): Promise<DrawnPage> {
  const { transform, width, height } = page.getViewport({ scale: 1 });
  const viewport = matrixOf(transform);
  const annotations = await page.getAnnotations();
  const drawing = await drawingOf(page, annotations);
  const { letters, outlines, isTextHidden } = drawing;
  const content = withoutCovered(withSigns(await page.getTextContent(), letters), letters);
  const [main = { view: viewport, runs: [] }, ...others] = writingsOf(content, viewport);
  const widths = new Map(letters.map((letter) => [letter.text, widthOf(letter)]));
  const placesIn = placesOn(letters, main.view, widths);
  const charts = placedIn(main.view, chartsOf(drawing));
  const isInChart = (box: Box) => charts.some((chart) => isWithin(box, chart));
  const drawn = thinBoxes(outlines, main.view).filter((rule) => !isInChart(rule));
  const spaced = isTextHidden ? respaced(main.runs) : withoutSpread(main.runs, letters, drawn, main.view);
  const words = withWholeWords(
    withSingleCells(withSingleAmounts(withWholeLines(spaced, placesIn), placesIn), placesIn),
    areChinese,
  );
  const read = lineEnds.marked(withFilledGaps(words, placesIn), letters, main.view);
  const ticks = ticksOf(smallShapes(outlines, main.view), read);
  const { runs, rules } = withWholeNumbers(read, withoutSides(drawn, ticks), placesIn);
  const notes = notesOf(annotations, main.view);
  const struck = withStrikes(runs, [...rules, ...notes.strikes], notes.links, insertionInks, placesIn);
  const underlined = withUnderlines(struck, rules, placesIn);
  const written = [...withFractions(underlined.runs, rules), ...ticks, ...notes.fields];

  const pictures = picturesOf(drawing.pictures, main.view, { width, height }, letterhead);
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = page.view;
  const coloured = placedIn(main.view, drawing.areas).filter((area) => !isInChart(area));
  const ruled = gridsOf([...underlined.rules, ...missingRules(underlined.rules, coloured, runs)]);
  const tree = await structure.on(page);
  const textsIn = taggedTextsOn(letters);
  return {
    view: main.view,
    runs: withPictures(
      [...written, ...notes.comments],
      [...(written.length > 0 ? pictures.named : []), ...notes.pictures],
    ),
    written,
    edges: edgesOf(written, boxOf(main.view, x1, y1, x2, y2)),
    ruled,
    tagged: taggedTablesOf(tree, textsIn, main.view),
    columns: taggedColumnsOf(tree, letters, textsIn, main.view),
    charts,
    others,
    drawn: {
      letters,
      hasLargePicture: pictures.hasLarge,
      hasChart: charts.length > 0,
      hasManyPictures: pictures.hasMany,
      isTextHidden,
    },
    widths,
    placesIn,
  };
}

/** Finds the header and the footer of a page, and its tables. */
function withTablesFound(page: DrawnPage, before: DrawnPage | undefined, after: DrawnPage | undefined): ReadPage {
  const { view, runs, written, edges, ruled, tagged, columns, charts, others, drawn, widths, placesIn } = page;
  const neighbours = [
    ...(before ? [{ edges: before.edges, distance: -1 }] : []),
    ...(after ? [{ edges: after.edges, distance: 1 }] : []),
  ];
  const { header, footer } = marginsOf(
    edges,
    neighbours,
    (run) => isInTagged(run, tagged) || ruled.some((grid) => cellAt(grid, run) !== undefined),
  );
  const isInBody = ({ baseline }: Run) => header < baseline && baseline < footer;
  const body = written.filter(isInBody);
  const known = withTaggedTables(ruled, tagged, before?.tagged.at(-1), body);
  const grids = columns.length > 1 ? known : withBareTables(known, body, widths);
  const turned = withoutTurnedCells(view, others, grids);
  return {
    header: runs.filter(({ baseline }) => baseline <= header),
    runs: [...runs.filter(isInBody), ...charts.map(nameOf), ...turned.inCells],
    footer: runs.filter(({ baseline }) => baseline >= footer),
    grids,
    columns,
    turned: turned.others,
    drawn,
    placesIn,
  };
}

function textOfPage(page: ReadPage, known: ReadonlySet<string>): PageText {
  const { header, runs, footer, grids, columns, turned, drawn, placesIn } = page;
  const { level, upright } = withoutStacks(withWholeAmounts(withTables(runs, grids, known, placesIn)));
  const body = [...inTaggedColumns(level, columns), upright, ...turned].flatMap(partsOf);
  const words = [textOf(linesOf(header)), ...body, textOf(linesOf(footer))].filter(Boolean).join("\n\n");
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
