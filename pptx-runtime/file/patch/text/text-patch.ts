/** Writes an element's text: over the XML from which it was read if that is known, or else anew. */
import { isDeepStrictEqual } from "node:util";
import { ownChild, ownChildren, removeChildren } from "../../../../ooxml/index.ts";
import type { ParagraphModel, ShapeElement } from "../../model/index.ts";
import { END_MARK, isEmptyLine, placeRuns, RUN_TAGS, runSources, writeRun } from "./paragraph-runs.ts";
import { paragraphsOf, replaceParagraphs, rewriteParagraphs } from "./paragraphs.ts";
import { rebuildTxBody, regenerateParagraphs } from "./text-body.ts";

/**
 * The positions of the earlier paragraph that a paragraph continues, and of its runs. Invalid positions are ignored.
 */
export interface ParagraphOrigin {
  readonly paragraph: number;
  readonly runs: readonly number[];
  /** The earlier paragraph of each run, if paragraphs were joined. */
  readonly runParagraphs?: readonly (number | undefined)[];
}

/** Writes the changed runs in place. A paragraph whose runs no longer match its XML is written anew. */
export function patchTextElementXml(element: Pick<ShapeElement, "text">, xml: string): string {
  const paragraphs = element.text?.paragraphs ?? [];
  if (paragraphs.length === 0) return xml;
  if (paragraphsOf(xml).length !== paragraphs.length) return rebuildTxBody(element, xml);
  return rewriteParagraphs(xml, paragraphs, patchParagraph);
}

function patchParagraph(xml: string, paragraph: ParagraphModel): string {
  const { runs } = paragraph;
  const sources = runSources(xml, runs);
  const formatsEmptyLine = isEmptyLine(runs) && !ownChild(xml, RUN_TAGS);
  if (!sources && !formatsEmptyLine) return regenerateParagraphs([paragraph], xml);
  const written = runs.map((run, index) => writeRun(run, sources?.[index]));
  return placeRuns(xml, runs, written);
}

/**
 * Writes text whose paragraphs and runs may have been added, removed or moved since `before`, which is the text in
 * `xml`. Each keeps the XML of its origin, and unchanged runs keep their bytes. Changed paragraph properties aren't
 * written.
 */
export function patchEditedTextXml(
  element: Pick<ShapeElement, "text">,
  xml: string,
  before: readonly ParagraphModel[],
  origins: readonly ParagraphOrigin[],
): string {
  const paragraphs = element.text?.paragraphs ?? [];
  const sources = paragraphsOf(xml);
  if (paragraphs.length === 0 || before.length === 0 || sources.length !== before.length) {
    return rebuildTxBody(element, xml);
  }
  const runsXml = before.map(({ runs }, index) => runSources(sources[index] ?? "", runs));
  const continued = new Set<number>();
  const written = paragraphs.map((paragraph, index) => {
    const origin = origins[index] ?? { paragraph: -1, runs: [] };
    const source = sources[origin.paragraph];
    if (!source) return regenerateParagraphs([paragraph], "");
    const own = continued.has(origin.paragraph) ? withoutForeignContent(source) : source;
    continued.add(origin.paragraph);
    const runs = paragraph.runs.map((run, at) => {
      const [from, place] = [origin.runParagraphs?.[at] ?? origin.paragraph, origin.runs[at] ?? -1];
      const runXml = runsXml[from]?.[place];
      const earlier = before[from]?.runs[place];
      if (!runXml || !earlier) return writeRun(run);
      return isDeepStrictEqual(run, earlier) ? runXml.join("") : writeRun(run, runXml);
    });
    return placeRuns(own, paragraph.runs, runs);
  });
  return replaceParagraphs(xml, written);
}

/** Removes content that isn't in the model, such as an equation, so that it isn't doubled when a paragraph is split. */
function withoutForeignContent(paragraphXml: string): string {
  const known = ["a:pPr", ...RUN_TAGS, END_MARK];
  const foreign = ownChildren(paragraphXml).flatMap(({ name }) => (known.includes(name) ? [] : name));
  return removeChildren(paragraphXml, foreign);
}
