import { MAX_EXTRACTED_CHARS } from "../../ooxml/index.ts";
import { turnTaker } from "../../shared/index.ts";
import {
  getSlideComments,
  getSlideNotes,
  getThreadedComments,
  type OpenedPptx,
  openPptx,
  PRESENTATION_PATH,
  readSlideHiddenXml,
  type SlideElement,
  type SlideModel,
  type SlideSize,
  TITLE_TYPES,
} from "../file/index.ts";
import { withDateOf, withSlideNum } from "../render/index.ts";
import { elementLines, linesOf, type PageContext } from "./blocks.ts";
import { diagramLines } from "./diagram-lines.ts";
import { equationLines } from "./equation-lines.ts";

/**
 * Reads the text of a presentation. Throws for a damaged file. Pages are numbered by their positions, as in the editor.
 */
export async function deckText(bytes: Uint8Array): Promise<string> {
  const opened = await openPptx(bytes);
  const { slides } = opened.deck;
  if (slides.length === 0) throw new Error("Invalid pptx: no slides found");
  const firstNumber = firstSlideNumber(opened);
  const takeTurns = turnTaker();
  const sections: string[] = [];
  let length = 0;
  for (const [at, slide] of slides.entries()) {
    const section = slideSection(opened, slide, at, firstNumber + at);
    sections.push(section);
    length += section.length;
    if (length > MAX_EXTRACTED_CHARS) return `${sections.join("\n\n").slice(0, MAX_EXTRACTED_CHARS)}\n\n[truncated]`;
    await takeTurns();
  }
  return sections.join("\n\n");
}

function firstSlideNumber({ archive }: OpenedPptx): number {
  const [presentation] = archive.readXml(PRESENTATION_PATH)?.children ?? [];
  return presentation?.int("firstSlideNum") ?? 1;
}

function slideSection({ deck, archive }: OpenedPptx, slide: SlideModel, at: number, shownNumber: number): string {
  const notes = getSlideNotes(archive, slide.path);
  const remarks = [
    readSlideHiddenXml(slide.bodyPrefix) && "hidden",
    shownNumber !== at + 1 && `numbered ${shownNumber}`,
  ].filter(Boolean);
  return [
    `## Slide ${at + 1}${remarks.length > 0 ? ` (${remarks.join(", ")})` : ""}`,
    ...pageLines(deck.size, slide, shownNumber, {
      equations: equationLines(slide.originalXml),
      diagramLines: (diagram) => diagramLines(archive, slide.path, diagram),
      isFromRight: isFromRight(slide.elements),
    }),
    ...(notes ? ["[Speaker notes]", notes] : []),
    ...getSlideComments(archive, slide.path).map(commentLine),
    ...getThreadedComments(archive, slide.path).flatMap(({ replies, isResolved, ...comment }) => [
      commentLine(comment) + (isResolved ? " (resolved)" : ""),
      ...replies.map((reply) => `  ${commentLine(reply)}`),
    ]),
  ].join("\n");
}

function commentLine({ author, text }: { readonly author: string; readonly text: string }): string {
  return `[Comment by ${author}: ${text.trim()}]`;
}

/** The lines of a page. The title comes first, wherever it is, and elements outside of the page are left out. */
function pageLines(size: SlideSize, slide: SlideModel, number: number, page: PageContext): string[] {
  const today = new Date();
  const shown = [...(slide.decorations ?? []).filter(hasWords), ...slide.elements]
    .filter((element) => touchesPage(element, size))
    .map((element) => withDateOf(withSlideNum(element, number), today));
  const titles = shown.filter(isTitle);
  const others = shown.filter((element) => !isTitle(element));
  return [...titles.flatMap((title) => elementLines(title, page)), ...linesOf(others, page)];
}

/** Tells whether a decoration can have text. Pictures, such as a logo on every page, aren't worth mentioning. */
function hasWords(decoration: SlideElement): boolean {
  return decoration.type !== "picture";
}

function isTitle(element: SlideElement): boolean {
  return "placeholder" in element && TITLE_TYPES.has(element.placeholder ?? "");
}

function touchesPage({ transform }: SlideElement, page: SlideSize): boolean {
  const { x, y, cx, cy } = transform.offset;
  const isUpended = Math.abs(Math.sin((transform.rot / 60_000 / 180) * Math.PI)) > Math.SQRT1_2;
  const [width, height] = isUpended ? [cy, cx] : [cx, cy];
  const [centerX, centerY] = [x + cx / 2, y + cy / 2];
  return (
    centerX + width / 2 >= 0 &&
    centerX - width / 2 <= page.cx &&
    centerY + height / 2 >= 0 &&
    centerY - height / 2 <= page.cy
  );
}

/** Whether most paragraphs are written from right to left. */
function isFromRight(elements: readonly SlideElement[]): boolean {
  const paragraphs = elements.flatMap((element) => ("text" in element && element.text?.paragraphs) || []);
  const written = paragraphs.filter(({ runs }) => runs.some(({ text }) => text.trim()));
  return written.filter(({ rtl }) => rtl).length * 2 > written.length;
}
