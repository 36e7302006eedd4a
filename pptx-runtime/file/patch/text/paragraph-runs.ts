/**
 * Writes a paragraph's runs over the XML from which they were read. Everything else in the paragraph keeps its bytes.
 */

import {
  getAttr,
  ownChildrenXml,
  ownChildXml,
  parseXml,
  renameElement,
  replaceChildren,
  rewriteChildren,
  setAttr,
} from "../../../../ooxml/index.ts";
import type { RunModel } from "../../model/index.ts";
import { fromFontSize } from "../units.ts";
import { patchRun, runText } from "./run-patch.ts";
import { isSoftBreakRun, restatedRunXml, splitAtLineFeeds } from "./run-xml.ts";

export const RUN_TAGS = ["a:r", "a:br", "a:fld"];
export const END_MARK = "a:endParaRPr";

/** Tells whether the runs are those of an empty paragraph, which has a single run for its format. */
export function isEmptyLine([first, ...others]: readonly RunModel[]): boolean {
  return first?.text === "" && !first.field && others.length === 0;
}

/**
 * The end mark of a paragraph without text, if it has a format. The paragraph's only run in the model was read from it.
 */
function shownMark(paragraphXml: string): string | undefined {
  const mark = ownChildXml(paragraphXml, [END_MARK]);
  if (!mark || !parseXml(mark).given(END_MARK)) return undefined;
  return ownChildrenXml(paragraphXml, RUN_TAGS).every((run) => runText(run) === "") ? mark : undefined;
}

function isSameKind(source: string, run: RunModel): boolean {
  const field = getAttr(source, "type") || undefined;
  return field === run.field && isSoftBreakRun({ text: runText(source), field }) === isSoftBreakRun(run);
}

/**
 * The elements of each run. There are several if an earlier edit has split it at line breaks. Undefined if the
 * paragraph has other content than these runs, breaks and fields.
 */
export function runSources(paragraphXml: string, runs: readonly RunModel[]): string[][] | undefined {
  const mark = isEmptyLine(runs) && shownMark(paragraphXml);
  if (mark) return [[`<a:r>${renameElement(mark, "a:rPr")}<a:t/></a:r>`]];
  const elements = ownChildrenXml(paragraphXml, RUN_TAGS);
  const linesUp = (pieces: readonly RunModel[]) =>
    pieces.length === elements.length && pieces.every((piece, index) => isSameKind(elements[index] ?? "", piece));
  if (linesUp(runs)) return elements.map((element) => [element]);
  const split = runs.map(splitAtLineFeeds);
  return linesUp(split.flat()) ? split.map((pieces) => elements.splice(0, pieces.length)) : undefined;
}

/** An empty run with the format of a line break, for text that replaces the break. */
function textInPlaceOf([element]: readonly string[]): string | undefined {
  const properties = element?.startsWith("<a:br") && ownChildXml(element, ["a:rPr"]);
  return properties ? `<a:r>${properties}<a:t/></a:r>` : undefined;
}

/** Writes a run over its source. Without a source of the same kind, a new element is created. */
export function writeRun(run: RunModel, sources: readonly string[] = []): string {
  const source =
    sources.find((element) => isSameKind(element, run)) ?? (run.field ? undefined : textInPlaceOf(sources));
  if (source === undefined) return restatedRunXml(run);
  if (isSoftBreakRun(run)) return patchBreak(source, run);
  // Only a line feed that comes from an edit is written as an `a:br`.
  const pieces = runText(source).includes("\n") ? [run] : splitAtLineFeeds(run);
  return pieces.map((piece) => (isSoftBreakRun(piece) ? "<a:br/>" : patchRun(source, piece))).join("");
}

/**
 * Changes the size of a line break, if it has one. Otherwise, an empty line would keep its height when the text is
 * resized.
 */
function patchBreak(source: string, { fontSize, fontSizeImplicit }: RunModel): string {
  if (fontSize === undefined || fontSizeImplicit) return source;
  const size = fromFontSize(fontSize);
  return rewriteChildren(source, ["a:rPr"], (rPr) =>
    Number(getAttr(rPr, "sz") ?? size) === size ? rPr : setAttr(rPr, "sz", size),
  );
}

/**
 * Replaces the runs of a paragraph by `written`, the XML of `runs`. The format of an empty line is written to its end
 * mark.
 */
export function placeRuns(paragraphXml: string, runs: readonly RunModel[], written: readonly string[]): string {
  const placed = replaceChildren(paragraphXml, RUN_TAGS, written, [END_MARK]);
  if (!isEmptyLine(runs) || !shownMark(placed)) return placed;
  const mark = renameElement(ownChildXml(written.join(""), ["a:rPr"]) ?? "<a:rPr/>", END_MARK);
  return rewriteChildren(shownMark(paragraphXml) ? paragraphXml : placed, [END_MARK], () => mark);
}
