import { z } from "zod";
import {
  chartKind,
  color,
  flag,
  label,
  legendPosition,
  list,
  longText,
  finiteNumber as number,
  record,
} from "../../records/index.ts";
import { edge, renderFillWireSchemaV1 as fill, numberList, pathData, pxRect } from "./styles.ts";

const segment = { x1: number, y1: number, x2: number, y2: number, color };
const outline = record({ ...edge.shape, dash: numberList.optional() });
const coloredRects = list(record({ ...pxRect, color, fill: fill.optional(), outline: outline.optional() }));

const styleInfo = record({
  kind: z.enum([...chartKind.options, "unknown"]),
  legendPos: legendPosition,
  dataLabels: flag,
  gridlines: flag,
  title: longText.optional(),
  catAxisTitle: longText.optional(),
  valAxisTitle: longText.optional(),
  gapWidthPct: number.optional(),
});

const chartLabel = record({
  text: longText,
  x: number,
  y: number,
  fontSizePx: number,
  color,
  fontFamily: label.optional(),
  bold: flag.optional(),
  italic: flag.optional(),
  rotationDeg: number.optional(),
});

const polyline = record({
  points: numberList,
  ...edge.shape,
  smooth: flag.optional(),
  closed: flag.optional(),
  fill: color.optional(),
  areaFill: fill.optional(),
  dash: numberList.optional(),
  behind: flag.optional(),
});

/** The fields that only charts have. */
export const chartFields = {
  over: list(z.unknown()).optional(),
  appCreated: flag.optional(),
  styleInfo: styleInfo.optional(),
  bgFill: fill.optional(),
  border: edge.optional(),
  cornerRadiusPx: number.optional(),
  plotRect: record({
    ...pxRect,
    fill: fill.optional(),
    borderColor: color.optional(),
    borderWidthPx: number.optional(),
  }).optional(),
  gridLines: list(record({ ...segment, dash: numberList.optional(), widthPx: number.optional() })),
  axisLines: list(record({ ...segment, widthPx: number })),
  labels: list(chartLabel),
  bars: coloredRects,
  polylines: list(polyline),
  markers: list(record({ x: number, y: number, r: number, color, fill: fill.optional(), outline: edge.optional() })),
  swatches: coloredRects,
  paths: list(record({ d: pathData, fill: color, stroke: color.optional(), dy: number.optional() })).optional(),
  wedges: list(
    record({
      cx: number,
      cy: number,
      outerR: number,
      innerR: number,
      startDeg: number,
      sweepDeg: number,
      color,
      fill: fill.optional(),
      outline: edge.optional(),
    }),
  ).optional(),
};
