/** Converts the elements of a page to blocks of text with their positions. */
import { DITTO, inOneLine } from "../../ooxml/index.ts";
import {
  elementCNvPrId,
  type PassthroughElement,
  type PictureElement,
  type SlideElement,
  type TableElement,
} from "../file/index.ts";
import { chartLines } from "./chart-lines.ts";
import { paragraphLines } from "./paragraph-lines.ts";
import { inReadingOrder, type Placed } from "./reading-order.ts";
import { rowLine } from "./row-line.ts";

export interface Block extends Placed {
  readonly lines: readonly string[];
}

/** The data that aren't in a page's model, but in its package. */
export interface PageContext {
  /** The paragraphs of texts that hold equations, by the id of their shape. */
  readonly equations: ReadonlyMap<string | null, readonly string[]>;
  /** The texts of a diagram, each indented below its parent. */
  readonly diagramLines: (diagram: PassthroughElement) => readonly string[];
  readonly isFromRight: boolean;
}

const KIND_NAMES: Readonly<Record<PassthroughElement["kind"], string>> = {
  table: "Table",
  chart: "Chart",
  smartart: "Diagram",
  ole: "Embedded object",
  unknown: "Something unknown",
};

export function linesOf(elements: readonly SlideElement[], page: PageContext): string[] {
  const blocks = elements.flatMap((element): Block[] => {
    const lines = elementLines(element, page);
    return lines.length > 0 ? [{ box: element.transform.offset, lines }] : [];
  });
  return withPicturesCounted(inReadingOrder(blocks, page.isFromRight).flatMap(({ lines }) => lines));
}

const BARE_PICTURE = "[Picture]";

/** Combines consecutive lines for pictures into a single one with their number. */
function withPicturesCounted(lines: readonly string[]): string[] {
  const told: string[] = [];
  let pictures = 0;
  for (const [at, line] of lines.entries()) {
    if (line !== BARE_PICTURE) told.push(line);
    else if (lines[at + 1] === BARE_PICTURE) pictures++;
    else {
      told.push(pictures > 0 ? `[${pictures + 1} pictures]` : line);
      pictures = 0;
    }
  }
  return told;
}

export function elementLines(element: SlideElement, page: PageContext): readonly string[] {
  const withEquations = page.equations.get(elementCNvPrId(element));
  if (withEquations) return withEquations;
  switch (element.type) {
    case "text":
    case "shape":
      return element.text ? paragraphLines(element.text) : [];
    case "picture":
      return [pictureLine(element)];
    case "group":
      return linesOf(element.children, page);
    case "table":
      return tableLines(element);
    case "chart":
      return [...chartLines(element.chart), ...linesOf(element.drawnOver ?? [], page)];
    case "passthrough":
      return otherLines(element, page);
  }
}

function pictureLine({ descr, media }: PictureElement): string {
  const kind = media ? { video: "Video", audio: "Sound" }[media.kind] : "Picture";
  return `[${kind}${descr ? `: ${descr.replace(/\s+/g, " ").trim()}` : ""}]`;
}

/**
 * The lines of a table. Cells covered by a wide one stay empty, so that values stay under their headings, and the text
 * of a high one is repeated below.
 */
function tableLines({ rows }: TableElement): string[] {
  const texts = rows.map((cells) => cells.map(({ text }) => (text ? inOneLine(paragraphLines(text).join("\n")) : "")));
  for (const [row, cells] of rows.entries()) {
    for (const [column, { rowSpan = 1 }] of cells.entries()) {
      if (!texts[row]?.[column]) continue;
      for (const below of texts.slice(row + 1, row + rowSpan)) below[column] = DITTO;
    }
  }
  return texts.filter((cells) => cells.some((text) => text && text !== DITTO)).map(rowLine);
}

function otherLines(element: PassthroughElement, page: PageContext): readonly string[] {
  const { kind, noChip, blank, previewShapes, previewGroup, previewPicture } = element;
  if (kind === "smartart") {
    const lines = page.diagramLines(element);
    if (lines.length > 0) return lines;
  }
  if (previewShapes?.length) return linesOf(previewShapes, page);
  if (previewGroup) return elementLines(previewGroup, page);
  if (noChip || blank) return [];
  return [previewPicture?.descr ? pictureLine(previewPicture) : `[${KIND_NAMES[kind]}]`];
}
