/** Changes the font of all runs in a shape, a table or a group's child. */
import { maxOf } from "../../../../shared/index.ts";
import {
  elementById,
  isShapeElement,
  type ParagraphModel,
  type RunModel,
  type SlideModel,
  type TextBodyModel,
} from "../../model/index.ts";
import { patchTextElementXml } from "../../patch/index.ts";
import { findShapeTarget } from "../shapes/shape-target.ts";
import { type CellPlace, editCellTexts } from "../tables/cells.ts";

/** The changes to a font. Absent fields stay as they are. */
export interface ElementFontPatch {
  /** A family that replaces the run's typefaces for all scripts. */
  readonly fontFamily?: string;
  /** The East Asian font. Null removes it. */
  readonly eaFont?: string | null;
  readonly fontSizePt?: number;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly underline?: boolean;
  readonly strike?: boolean;
  readonly color?: string;
  /** Limits the change to runs of this colour. */
  readonly ofColor?: string;
  /** The size is that of the largest letters. Smaller ones, such as those of sub-points, keep their ratio to them. */
  readonly keepsSteps?: boolean;
}

/**
 * Changes the font. Returns false for an element without paragraphs. In a table, only the cells in `cells` are changed,
 * or all without it.
 */
export function setElementFont(
  slide: SlideModel,
  elementId: string,
  patch: ElementFontPatch,
  cells?: readonly CellPlace[],
): boolean {
  const element = elementById(slide, elementId);
  if (element?.type === "table") {
    const format = (text: TextBodyModel, cell: string) => {
      applyFontPatch(text.paragraphs, patch);
      return patchTextElementXml({ text }, cell);
    };
    return editCellTexts(slide, element, format, cells);
  }
  if (!isShapeElement(element) || !element.text?.paragraphs.length) return false;
  applyFontPatch(element.text.paragraphs, patch);
  element.dirty = true;
  return true;
}

export function setGroupChildFont(
  slide: SlideModel,
  groupId: string,
  childId: string,
  patch: ElementFontPatch,
): boolean {
  const target = findShapeTarget(slide, childId, groupId);
  if (!target?.shape.text?.paragraphs.length) return false;
  applyFontPatch(target.shape.text.paragraphs, patch);
  return target.rewrite((xml) => patchTextElementXml(target.shape, xml));
}

/**
 * Changes the font of paragraphs. One without runs gets an empty one, so that an empty line has the new size as well.
 */
export function applyFontPatch(paragraphs: readonly ParagraphModel[], patch: ElementFontPatch): void {
  const largest = patch.keepsSteps ? largestSize(paragraphs) : undefined;
  for (const { runs } of paragraphs) {
    if (runs.length === 0) runs.push({ text: "" });
    for (const run of runs) {
      if (patch.ofColor !== undefined && run.color !== patch.ofColor) continue;
      const step = largest && run.fontSize ? run.fontSize / largest : 1;
      patchTypefaces(run, patch);
      patchLook(
        run,
        patch.fontSizePt && step < 1 ? { ...patch, fontSizePt: Math.round(step * patch.fontSizePt) } : patch,
      );
    }
  }
}

function largestSize(paragraphs: readonly ParagraphModel[]): number {
  const written = paragraphs.flatMap(({ runs }) => runs.filter(({ text }) => text.trim()));
  return maxOf(
    written.flatMap(({ fontSize }) => fontSize ?? []),
    0,
  );
}

const TYPEFACE_FIELDS = [
  "latinFont",
  "eaFont",
  "csFont",
  "latinFamily",
  "eaFamily",
  "fontImplicit",
  "eaFontExplicit",
] as const;

function patchTypefaces(run: RunModel, { fontFamily, eaFont }: ElementFontPatch): void {
  if (fontFamily !== undefined) {
    for (const field of TYPEFACE_FIELDS) delete run[field];
    run.fontFamily = fontFamily;
    run.fontFamilyExplicit = true;
  }
  if (eaFont === undefined) return;
  delete run.eaFamily;
  run.eaFontExplicit = true;
  run.fontFamilyExplicit ??= false;
  if (eaFont === null) delete run.eaFont;
  else run.eaFont = eaFont;
}

function patchLook(run: RunModel, patch: ElementFontPatch): void {
  if (patch.fontSizePt !== undefined) {
    run.fontSize = patch.fontSizePt;
    delete run.fontSizeImplicit;
  }
  for (const flag of ["bold", "italic", "underline", "strike"] as const) {
    if (patch[flag] !== undefined) run[flag] = patch[flag];
  }
  if (patch.underline === false) delete run.underlineStyle;
  if (patch.strike === false) delete run.strikeStyle;
  if (patch.color !== undefined) {
    run.color = patch.color;
    // Otherwise, the gradient would be written instead of the colour.
    for (const field of ["colorFollowsTheme", "colorInherited", "gradient", "texture"] as const) delete run[field];
  }
}
