/** Formats the paragraphs of a shape, a table or a group's child. */
import {
  elementById,
  isShapeElement,
  type PPrDirtyFlags,
  type ShapeElement,
  type SlideModel,
  type TextBodyModel,
} from "../../model/index.ts";
import { patchElementPPr, rebuildTxBody } from "../../patch/index.ts";
import { findShapeTarget } from "../shapes/shape-target.ts";
import { type CellPlace, editCellTexts } from "../tables/cells.ts";
import { applyParagraphFormat, type ParagraphFormatPatch } from "./paragraph-format.ts";

/**
 * Formats the paragraphs at the indexes, or all of them. In a table, these are always all paragraphs, either in `cells`
 * or everywhere. Returns true if a cell has changed, or the shape has paragraph changes that aren't written yet,
 * including those of earlier edits.
 */
export function setElementParagraphFormat(
  slide: SlideModel,
  elementId: string,
  patch: ParagraphFormatPatch,
  paraIndices?: readonly number[],
  cells?: readonly CellPlace[],
): boolean {
  const element = elementById(slide, elementId);
  if (element?.type === "table") {
    const format = (text: TextBodyModel, cell: string) =>
      writeParagraphs({ text }, cell, applyParagraphFormat(text.paragraphs, patch));
    return editCellTexts(slide, element, format, cells);
  }
  if (!isShapeElement(element)) return false;
  const flags = formatChosen(element.text, patch, paraIndices);
  if (!flags) return false;
  mergePPrDirty(element, flags);
  return element.dirtyPPr !== undefined;
}

/** Formats the paragraphs of a child. Also returns false if nothing changes. */
export function setGroupChildParagraphFormat(
  slide: SlideModel,
  groupId: string,
  childId: string,
  patch: ParagraphFormatPatch,
  paraIndices?: readonly number[],
): boolean {
  const target = findShapeTarget(slide, childId, groupId);
  const flags = formatChosen(target?.shape.text, patch, paraIndices);
  if (!target || !flags || isEmpty(flags)) return false;
  return target.rewrite((xml) => writeParagraphs(target.shape, xml, flags));
}

/** Formats the chosen paragraphs. Null if there are none at the indexes. */
function formatChosen(
  text: TextBodyModel | undefined,
  patch: ParagraphFormatPatch,
  paraIndices: readonly number[] | undefined,
): PPrDirtyFlags | null {
  const chosen = text?.paragraphs.filter((_, index) => paraIndices?.includes(index) ?? true) ?? [];
  if (chosen.length === 0) return null;
  const flags = applyParagraphFormat(chosen, patch);
  return paraIndices && !isEmpty(flags) ? { ...flags, paraIndices: [...paraIndices] } : flags;
}

function isEmpty(flags: PPrDirtyFlags): boolean {
  return Object.keys(flags).length === 0;
}

function mergePPrDirty(shape: ShapeElement, flags: PPrDirtyFlags): void {
  if (isEmpty(flags)) return;
  const { paraIndices: earlier, ...earlierFlags } = shape.dirtyPPr ?? { paraIndices: [] };
  const { paraIndices: later, ...laterFlags } = flags;
  shape.dirtyPPr = { ...earlierFlags, ...laterFlags };
  if (earlier && later) shape.dirtyPPr.paraIndices = [...new Set([...earlier, ...later])];
}

function writeParagraphs(holder: Pick<ShapeElement, "text">, xml: string, flags: PPrDirtyFlags): string {
  return patchElementPPr(holder, xml, flags) ?? rebuildTxBody(holder, xml);
}
