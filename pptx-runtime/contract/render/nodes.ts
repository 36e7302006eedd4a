import { z } from "zod";
import {
  bodyText,
  cellAddress,
  color,
  flag,
  label,
  list,
  longText,
  map,
  finiteNumber as number,
  record,
  shortText,
  sides,
  sourceId,
} from "../../records/index.ts";
import { chartFields } from "./chart.ts";
import {
  renderFillWireSchemaV1 as fill,
  numberList,
  pathData,
  pictureAddress,
  pxRect,
  recoloring,
  renderEffects,
  stroke,
} from "./styles.ts";
import { textLayout } from "./text-layout.ts";

const base = {
  id: sourceId,
  box: record({ ...pxRect, rotationDeg: number, flipH: flag, flipV: flag, centerX: number, centerY: number }),
  sourceId,
  durableId: sourceId.optional(),
  durableAliases: list(sourceId, 1).optional(),
  decoration: flag.optional(),
  background: flag.optional(),
};

const outline = record({ cornerRadiusPx: number, polygonPoints: numberList, pathData }).partial();

const arrow = record({
  type: z.enum(["arrow", "triangle", "stealth", "diamond", "oval"]),
  widthPx: number,
  lengthPx: number,
});

const extrusionFace = record({
  path: pathData,
  color,
  front: flag.optional(),
  stroke: color.optional(),
  strokeWidthPx: number.optional(),
});

const shapeNode = record({
  type: z.literal(["shape", "text"]),
  ...base,
  fill,
  ...outline.shape,
  ...renderEffects.shape,
  ...record({
    placeholder: shortText,
    txBox: flag,
    presetGeometry: shortText,
    adjust: map(number, 1000),
    fillPathData: pathData,
    strokePathData: pathData,
    litPathData: pathData,
    shadedPathData: pathData,
    line: record({
      points: numberList,
      bezier: numberList.optional(),
      headEnd: arrow.optional(),
      tailEnd: arrow.optional(),
    }),
    headEnd: arrow,
    tailEnd: arrow,
    fillOverlay: fill,
    softEdgePx: number,
    extrusion: record({ faces: list(extrusionFace), wireframe: flag.optional() }),
    text: textLayout,
  }).partial().shape,
});

const pictureNode = record({
  type: z.literal("picture"),
  ...base,
  ...recoloring.shape,
  ...renderEffects.shape,
  ...record({
    dataUrl: pictureAddress,
    fill,
    clip: outline,
    srcRect: sides,
    opacity: number,
    softEdgePx: number,
    media: z.enum(["video", "audio"]),
    name: label,
    descr: bodyText,
  }).partial().shape,
});

const groupNode = record({
  type: z.literal("group"),
  ...base,
  children: list(z.unknown()),
  childScaleX: number.optional(),
  childScaleY: number.optional(),
  diagram: z.boolean().optional(),
});

const span = z.int().min(1).optional();

const tableCell = record({
  ...pxRect,
  ...cellAddress,
  gridSpan: span,
  rowSpan: span,
  fill,
  borders: record({ l: stroke, r: stroke, t: stroke, b: stroke }).partial().optional(),
  diagonals: record({ down: stroke, up: stroke }).partial().optional(),
  text: textLayout.optional(),
});

const tableNode = record({
  type: z.literal("table"),
  ...base,
  cells: list(tableCell),
  bgFill: fill.optional(),
  gridX: numberList,
  gridY: numberList,
  rtl: flag.optional(),
  styleFlags: record({ firstRow: flag, bandRow: flag }).optional(),
  styleId: label.optional(),
  styleIsCustom: flag.optional(),
});

/** A node. The children of a group and the elements on a chart aren't checked. */
export const singleNode = z.discriminatedUnion("type", [
  shapeNode,
  pictureNode,
  groupNode,
  tableNode,
  record({ type: z.literal("chart"), ...base, ...chartFields }),
  record({ type: z.literal("placeholder-chip"), ...base, kind: shortText, label: longText, blank: flag.optional() }),
]);
