/** The edits of the elements of a slide. */
import { z } from "zod";
import {
  atFitWidth,
  bodyText,
  boxPx,
  cellAddress,
  color,
  connectorRef,
  editParagraphs,
  effects,
  fill,
  finiteNumber,
  flag,
  flipAxis,
  fontPatch,
  fontSize,
  fontStyle,
  framePx,
  inGroup,
  linkTargetNullable,
  list,
  nonNegative,
  onElement,
  onSlide,
  paragraphPatch,
  plainStroke,
  record,
  shapeAdjust,
  shortText,
  sourceId,
  sourceIds,
  stackDirection,
  strokeStyle,
  textAlign,
  textAnchor,
  textBodyProps,
  transform,
  typing,
} from "../../records/index.ts";
import { renderSlideWireSchemaV1 } from "../render/slide.ts";
import { failure, renderSlideNullable as slide, slideAndSource } from "../results.ts";
import { edit } from "./entry.ts";

const onMember = { ...onElement, ...inGroup };
const onSeveral = { ...onSlide, sourceIds, ...inGroup };

/** The selected cells of a table. Without any, all cells are meant. */
const chosenCells = { cells: list(record(cellAddress)).optional() };

const scripted = { id: sourceId, ...inGroup };

const scriptBox = record({
  ...scripted,
  x: finiteNumber,
  y: finiteNumber,
  w: nonNegative,
  h: nonNegative,
  rotation: finiteNumber,
});

const scriptStyle = record({
  ...fontStyle.omit({ strike: true }).shape,
  fontSize: fontSize.optional(),
  align: textAlign.exclude(["justify", "distribute"]).optional(),
});

const scriptEdit = z.discriminatedUnion("kind", [
  record({ kind: z.literal("text"), ...scripted, paragraphs: editParagraphs }),
  record({ kind: z.literal("style"), ...scripted, style: scriptStyle }),
  record({ kind: z.literal("fill"), ...scripted, fill: color }),
  record({ kind: z.literal("stroke"), ...scripted, stroke: plainStroke.nullable() }),
]);

const textEdit = record({
  sourceId,
  ...inGroup,
  cell: record(cellAddress).optional(),
  paragraphs: editParagraphs.optional(),
  anchor: textAnchor.optional(),
});

export const ELEMENT_EDITS = {
  editText: edit({ ...onMember, paragraphs: editParagraphs, typing }, slide),
  /**
   * Changes any number of texts at once, like `editText`, `editTableCell` and the methods for their anchors. The slide
   * is only drawn once.
   */
  editTexts: edit({ ...onSlide, texts: list(textEdit).min(1) }, slide),
  setElementFont: edit({ ...onSeveral, ...chosenCells, ...fontPatch.shape }, slide),
  setElementParagraphFormat: edit({ ...onSeveral, ...chosenCells, ...paragraphPatch.shape }, slide),
  setTextAnchor: edit({ ...onMember, anchor: textAnchor }, slide),
  setTextBodyProps: edit({ ...onMember, props: textBodyProps }, slide),

  editFill: edit({ ...onMember, fill }, slide),
  editStroke: edit({ ...onMember, stroke: strokeStyle.nullable() }, slide),
  setEffects: edit({ ...onMember, effects }, slide),
  changeShape: edit({ ...onMember, prst: shortText }, slide),
  setShapeAdjust: edit(shapeAdjust.shape, slide),
  setLink: edit({ ...onElement, target: linkTargetNullable }, slide),

  editTransform: edit(transform.shape, slide),
  batchEditTransform: edit(
    {
      ...onSlide,
      ...inGroup,
      ...atFitWidth,
      items: list(record({ sourceId, ...boxPx, rotationDeg: finiteNumber }), 10_000).min(1),
    },
    slide,
  ),
  editConnectorEndpoints: edit(
    {
      ...onElement,
      x1Px: finiteNumber,
      y1Px: finiteNumber,
      x2Px: finiteNumber,
      y2Px: finiteNumber,
      ...atFitWidth,
      start: connectorRef.optional(),
      end: connectorRef.optional(),
    },
    slide,
  ),
  flipElements: edit({ ...onSeveral, axis: flipAxis }, slide),
  reorderElement: edit({ ...onElement, dir: stackDirection }, slide),
  groupElements: edit(
    { ...onSlide, sourceIds: sourceIds.min(2) },
    record({ slide: renderSlideWireSchemaV1, groupId: sourceId }).nullable(),
  ),
  ungroupElement: edit(onElement, slide),

  addElement: edit(
    {
      ...onSlide,
      /** The kind: "textbox", or the name of a preset shape. */
      kind: shortText,
      ...framePx,
      text: bodyText.optional(),
      paragraphs: editParagraphs.optional(),
      fillColor: color.optional(),
      stroke: plainStroke.optional(),
    },
    slideAndSource,
  ),
  deleteElement: edit(onElement, slide),

  applyEditScript: edit(
    { ...onSlide, ...atFitWidth, boxes: list(scriptBox), edits: list(scriptEdit), keepsOthers: flag.optional() },
    z.union([record({ slide: renderSlideWireSchemaV1 }), failure]).nullable(),
  ),
};
