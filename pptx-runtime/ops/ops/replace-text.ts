/** Replaces the text of a shape on a slide or in a group, both in its model and in its XML. */
import { compact } from "../../../shared/index.ts";
import {
  applyParagraphFormat,
  DEFAULT_BODY_INSETS,
  type EditedLines,
  type ParagraphModel,
  type PPrDirtyFlags,
  paragraphPlainText,
  patchEditedTextXml,
  patchElementPPr,
  type ShapeElement,
  type ShapeTarget,
  type TextBodyModel,
} from "../../file/index.ts";
import {
  applyEditParagraphs,
  collectParagraphFormatPatches,
  type EditParagraph,
  paragraphOrigin,
  sourceParagraph,
  withSources,
} from "./edit-paragraphs.ts";
import { editedLines } from "./edited-lines.ts";

/**
 * Replaces a text. The shape's XML must have its current paragraphs. `relateLinks` creates the relationships of new
 * links before the runs are written.
 */
export function replaceText(
  { shape, rewrite }: ShapeTarget,
  requested: readonly EditParagraph[],
  relateLinks: (paragraphs: ParagraphModel[]) => void,
): { readonly levelChanged: boolean; readonly lines: EditedLines } {
  const old = shape.text?.paragraphs ?? [];
  // A text body needs at least one paragraph.
  const edited = withSources(old, requested.length > 0 ? requested : [{ runs: [] }]);
  const paragraphs = applyEditParagraphs(old, edited);
  const changes = edited.map((edit, index) => changedByMerge(sourceParagraph(old, edit, index), paragraphs[index]));
  for (const { index, patch } of collectParagraphFormatPatches(edited)) {
    changes[index] = { ...changes[index], ...applyParagraphFormat(paragraphs.slice(index, index + 1), patch) };
  }
  shape.text = shape.text ? { ...shape.text, paragraphs } : newTextBody(shape, paragraphs);
  relateLinks(paragraphs);
  const origins = edited.map((edit, index) => paragraphOrigin(old, edit, index));
  rewrite((xml) => writeProperties(shape, patchEditedTextXml(shape, xml, old, origins), changes));
  return {
    levelChanged: changes.some(({ level }) => level),
    lines: editedLines(
      old.map(paragraphPlainText),
      paragraphs.map(paragraphPlainText),
      origins.map(({ paragraph }) => paragraph),
    ),
  };
}

/**
 * The body of a first text. It is centred in a drawn shape, whereas a text box or placeholder inherits its alignment.
 */
function newTextBody(shape: ShapeElement, paragraphs: ParagraphModel[]): TextBodyModel {
  const body: TextBodyModel = { paragraphs, insets: { ...DEFAULT_BODY_INSETS }, autofit: "none", wrap: true };
  if (shape.type !== "shape" || shape.placeholder || shape.txBox) return body;
  for (const paragraph of paragraphs) paragraph.align ??= "center";
  return { ...body, anchor: "middle" };
}

/**
 * The paragraph properties that an edit has changed. Unchanged indents don't count: writing them would keep those of
 * the old level on the new one.
 */
function changedByMerge(source: ParagraphModel, merged = source): PPrDirtyFlags {
  return compact({
    align: merged.align !== source.align || undefined,
    rtl: (merged.rtl ?? false) !== (source.rtl ?? false) || undefined,
    level: (merged.level ?? 0) !== (source.level ?? 0) || undefined,
    indents: merged.marL !== source.marL || undefined,
  });
}

function writeProperties(shape: ShapeElement, xml: string, changes: readonly PPrDirtyFlags[]): string {
  return changes.reduce((written, flags, index) => {
    if (Object.keys(flags).length === 0) return written;
    return patchElementPPr(shape, written, { ...flags, paraIndices: [index] }) ?? written;
  }, xml);
}
