/** Writing an element's text: run by run where the model still lines up with the XML, else by regenerating it. */
import type { ParagraphModel, RunModel, ShapeElement } from "../../model/index.ts";
import { findElement, innerXml, ownChildren, rewriteChildren, sliceSpan } from "../../xml/index.ts";
import { paragraphsOf, rewriteParagraphs } from "./paragraphs.ts";
import { patchRun } from "./run-patch.ts";
import { isSoftBreakRun } from "./run-xml.ts";
import { rebuildTxBody } from "./text-body.ts";

/** Fields are not among them, so a body that holds one never lines up. */
const RUN_TAGS = ["a:r", "a:br"];

/** A line feed that an edit put into a run needs an `a:br`, for which there is no room in an `a:t`. */
function canHold(runXml: string, run: RunModel): boolean {
  if (run.field || isSoftBreakRun(run)) return false;
  if (!run.text.includes("\n")) return true;
  const text = findElement(runXml, "a:t");
  return text !== undefined && innerXml(runXml, text).includes("\n");
}

function linesUp(paragraphXml: string, { runs }: ParagraphModel): boolean {
  const spans = ownChildren(paragraphXml).filter(({ name }) => RUN_TAGS.includes(name));
  if (spans.length !== runs.length || findElement(paragraphXml, "a:fld")) return false;
  return spans.every((span, index) => {
    const run = runs[index];
    return run && (span.name === "a:br" ? isSoftBreakRun(run) : canHold(sliceSpan(paragraphXml, span), run));
  });
}

function patchRuns(paragraphXml: string, { runs }: ParagraphModel): string {
  return rewriteChildren(paragraphXml, RUN_TAGS, (xml, index) => {
    const run = runs[index];
    return run && !isSoftBreakRun(run) ? patchRun(xml, run) : xml;
  });
}

export function patchTextElementXml(element: Pick<ShapeElement, "text">, xml: string): string {
  const paragraphs = element.text?.paragraphs ?? [];
  if (paragraphs.length === 0) return xml;
  const existing = paragraphsOf(xml);
  const inPlace =
    existing.length === paragraphs.length &&
    paragraphs.some(({ runs }) => runs.length > 0) &&
    paragraphs.every((paragraph, index) => linesUp(existing[index] ?? "", paragraph));
  return inPlace ? rewriteParagraphs(xml, paragraphs, patchRuns) : rebuildTxBody(element, xml);
}
