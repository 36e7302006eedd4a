import { clipOf, type Device, logicalToCanvas } from "../gdi/device.ts";
import { arcBetween, drawFigures, drawOn, drawShape, fillWith, type Ink, moveTo, paintOutline } from "../gdi/draw.ts";
import { readColor } from "../gdi/objects.ts";
import {
  CLOSE,
  ellipse,
  joinedArc,
  pie,
  polygon,
  polyline,
  type Rect,
  rectangle,
  rectBetween,
  roundedRectangle,
  trace,
} from "../outline.ts";
import type { Reader, Step, Steps } from "../reader.ts";
import { drawClipped } from "../target.ts";
import { objectAt } from "./object-records.ts";
import { EMR } from "./record-types.ts";
import { readBox, readPair, readRegion } from "./state-records.ts";

type Field = "i16" | "i32";

/** Most records begin with the bounds of what they draw, which nothing here needs. */
const BOUNDS = 16;
const MAX_FIGURES = 10_000;
const MAX_POINTS = 100_000;

function withPoints(field: Field, draw: (device: Device, points: number[]) => void): Step<Device> {
  return (device, data) => {
    const points = data.list(field, 2 * data.skip(BOUNDS).u32());
    if (points.length > 0) draw(device, points);
  };
}

const polyBezier = (field: Field) =>
  withPoints(field, (device, points) => drawShape(device, polyline(points, "curve"), "stroke"));
const polyLine = (field: Field) => withPoints(field, (device, points) => drawShape(device, polyline(points), "stroke"));
const polyGon = (field: Field) => withPoints(field, (device, points) => drawShape(device, polygon(points), "both"));
const polyTo = (field: Field, op: "line" | "curve") =>
  withPoints(field, (device, points) => drawOn(device, [{ op, points }]));

function polyPoly(field: Field, closed: boolean): Step<Device> {
  return (device, data) => {
    const [figures = 0, total = 0] = data.skip(BOUNDS).list("u32", 2);
    if (figures >= MAX_FIGURES || total >= MAX_POINTS) return;
    drawFigures(device, data.list("u32", figures), data.list(field, 2 * total), closed);
  };
}

function withArc(draw: (device: Device, arc: number[], box: Rect) => void): Step<Device> {
  return (device, data) => {
    const box = readBox(data);
    draw(device, arcBetween(device, box, data.list("i32", 4)), box);
  };
}

function paintPath(ink: Ink): Step<Device> {
  return (device) => {
    paintOutline(device, device.path, ink);
    device.path = [];
  };
}

/**
 * Fills rectangles with a gradient. A triangle gets the average colour of its corners, since a canvas has no gradient
 * for it.
 */
function gradientFill(device: Device, data: Reader): void {
  const [vertexCount = 0, count = 0, mode] = data.skip(BOUNDS).list("u32", 3);
  const vertices = data.part(16 * vertexCount);
  const vertexAt = (index: number) => {
    const vertex = vertices.at(16 * index, 16);
    return { at: readPair(vertex), rgb: vertex.list("u16", 3).map((channel) => channel >> 8) };
  };
  for (let index = 0; index < count; index++) {
    const [from, to, third] = [
      vertexAt(data.u32()),
      vertexAt(data.u32()),
      mode === 2 ? vertexAt(data.u32()) : undefined,
    ];
    drawClipped(device.target, clipOf(device), (ctx) => {
      ctx.transform(...logicalToCanvas(device));
      if (third) {
        const mean = from.rgb.map((value, at) => Math.round((value + (to.rgb[at] ?? 0) + (third.rgb[at] ?? 0)) / 3));
        ctx.fillStyle = `rgb(${mean})`;
        trace(ctx, polygon([...from.at, ...to.at, ...third.at]));
      } else {
        const [x, y] = mode === 0 ? [to.at[0], from.at[1]] : [from.at[0], to.at[1]];
        const gradient = ctx.createLinearGradient(...from.at, x, y);
        gradient.addColorStop(0, `rgb(${from.rgb})`);
        gradient.addColorStop(1, `rgb(${to.rgb})`);
        ctx.fillStyle = gradient;
        trace(ctx, rectangle(rectBetween([...from.at, ...to.at])));
      }
      ctx.fill();
    });
  }
}

export const SHAPE_STEPS: Steps<Device> = {
  [EMR.POLYBEZIER]: polyBezier("i32"),
  [EMR.POLYBEZIER16]: polyBezier("i16"),
  [EMR.POLYGON]: polyGon("i32"),
  [EMR.POLYGON16]: polyGon("i16"),
  [EMR.POLYLINE]: polyLine("i32"),
  [EMR.POLYLINE16]: polyLine("i16"),
  [EMR.POLYBEZIERTO]: polyTo("i32", "curve"),
  [EMR.POLYBEZIERTO16]: polyTo("i16", "curve"),
  [EMR.POLYLINETO]: polyTo("i32", "line"),
  [EMR.POLYLINETO16]: polyTo("i16", "line"),
  [EMR.POLYPOLYLINE]: polyPoly("i32", false),
  [EMR.POLYPOLYLINE16]: polyPoly("i16", false),
  [EMR.POLYPOLYGON]: polyPoly("i32", true),
  [EMR.POLYPOLYGON16]: polyPoly("i16", true),
  [EMR.MOVETOEX]: (device, data) => moveTo(device, ...readPair(data)),
  [EMR.LINETO]: (device, data) => drawOn(device, [{ op: "line", points: readPair(data) }]),
  [EMR.RECTANGLE]: (device, data) => drawShape(device, rectangle(readBox(data)), "both"),
  [EMR.ROUNDRECT]: (device, data) => drawShape(device, roundedRectangle(readBox(data), ...readPair(data)), "both"),
  [EMR.ELLIPSE]: (device, data) => drawShape(device, ellipse(readBox(data)), "both"),
  [EMR.ARC]: withArc((device, arc) => drawShape(device, polyline(arc, "curve"), "stroke")),
  [EMR.ARCTO]: withArc((device, arc) => drawOn(device, joinedArc(arc))),
  [EMR.CHORD]: withArc((device, arc) => drawShape(device, [...polyline(arc, "curve"), CLOSE], "both")),
  [EMR.PIE]: withArc((device, arc, box) => drawShape(device, pie(box, arc), "both")),
  [EMR.SETPIXELV](device, data) {
    const [x, y] = readPair(data);
    fillWith(device, rectangle({ x, y, w: 1, h: 1 }), { kind: "brush", color: readColor(data) });
  },
  [EMR.FILLRGN](device, data) {
    const [size, brush] = [data.skip(BOUNDS).u32(), objectAt(device, data.u32())];
    if (brush?.kind === "brush") fillWith(device, readRegion(data.part(size)), brush);
  },
  [EMR.PAINTRGN]: (device, data) =>
    fillWith(device, readRegion(data.part(data.skip(BOUNDS).u32())), device.state.brush),
  [EMR.GRADIENTFILL]: gradientFill,
  [EMR.BEGINPATH]: (device) => Object.assign(device, { inPath: true, path: [] }),
  [EMR.ABORTPATH]: (device) => Object.assign(device, { inPath: false, path: [] }),
  [EMR.ENDPATH]: (device) => Object.assign(device, { inPath: false }),
  [EMR.CLOSEFIGURE]: ({ path }) => path.push(CLOSE),
  [EMR.FILLPATH]: paintPath("fill"),
  [EMR.STROKEPATH]: paintPath("stroke"),
  [EMR.STROKEANDFILLPATH]: paintPath("both"),
};
