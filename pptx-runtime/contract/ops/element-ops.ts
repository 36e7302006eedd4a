import { z } from "zod";
import { MIB } from "../../../shared/index.ts";
import { connectorRef, cropRect, emuPoint, emuRect, flipAxis, stackDirection } from "../records/geometry.ts";
import { effects } from "../records/paint.ts";
import {
  byteArray,
  color,
  fileExtension,
  finiteNumber,
  flag,
  fraction,
  label,
  longText,
  map,
  shortText,
  sourceId,
  sourceIds,
} from "../records/scalars.ts";
import {
  editParagraphs,
  fontPatch,
  linkTargetNullable,
  newBodyProps,
  newParagraphs,
  paragraphPatch,
  textAnchor,
  textBodyProps,
} from "../records/text.ts";
import { canonicalFill, canonicalStroke, customGeometry, elementOp, group, slideOp } from "./op-record.ts";

const newMedia = {
  bytes: byteArray.refine(({ length }) => length >= 1 && length <= 20 * MIB),
  ext: fileExtension,
  offset: emuRect,
  name: label.optional(),
};

export const ELEMENT_OPS = [
  elementOp("setText", { paragraphs: editParagraphs, group }),
  elementOp("setFont", { font: fontPatch, group }),
  elementOp("setParagraphFormat", { format: paragraphPatch, group }),
  elementOp("deleteElement", {}),
  elementOp("setFill", { fill: canonicalFill, group }),
  elementOp("setStroke", { stroke: canonicalStroke.nullable(), group }),
  elementOp("setTransform", {
    box: emuRect.optional(),
    /** The position of a group's child on the slide. */
    absBox: emuRect.optional(),
    rotDeg: finiteNumber.optional(),
    resizeTableGrid: flag.optional(),
    group,
  }),
  elementOp("setConnectorEndpoints", {
    p1: emuPoint,
    p2: emuPoint,
    start: connectorRef.optional(),
    end: connectorRef.optional(),
  }),
  slideOp("flipElements", { els: sourceIds, axis: flipAxis, group }),
  elementOp("setPictureSrcRect", { srcRect: cropRect.nullable(), box: emuRect.optional() }),
  elementOp("setPictureOpacity", { opacity: fraction }),
  elementOp("reorderElement", { dir: stackDirection }),
  slideOp("groupElements", { els: sourceIds.min(2) }),
  elementOp("ungroupElement", {}),
  elementOp("setShapeGeometry", { prst: shortText, group }),
  elementOp("setCustomGeometry", { customGeometry }),
  elementOp("setShapeAdjust", {
    adjust: map(finiteNumber, 256).refine((guides) => Object.keys(guides).length > 0),
    group,
  }),
  elementOp("setTextAnchor", { anchor: textAnchor }),
  elementOp("setTextBodyProps", { props: textBodyProps }),
  elementOp("setEffects", { effects }),
  elementOp("setLink", { link: linkTargetNullable }),
  slideOp("addElement", {
    kind: shortText,
    offset: emuRect,
    paragraphs: newParagraphs.optional(),
    fill: canonicalFill.optional(),
    stroke: z.union([canonicalStroke, color]).optional(),
    bodyPr: newBodyProps.optional(),
    customGeometry: customGeometry.optional(),
    /** An element of the slide. The new one is a copy of it, and only takes its position from the other fields. */
    copyOf: sourceId.optional(),
  }),
  slideOp("addPicture", { ...newMedia, srcRect: cropRect.optional(), descr: longText.optional() }),
  slideOp("addMedia", { kind: z.enum(["video", "audio"]), ...newMedia }),
] as const;
