/** Moves connectors together with the top-level elements at their ends. */

import { insertChildAfter, ownChildXml, removeChildren, xmlTag } from "../../../../ooxml/index.ts";
import { ANGLE_UNITS_PER_DEGREE, compact } from "../../../../shared/index.ts";
import { foldElement } from "../../document/index.ts";
import {
  type ConnectionEnd,
  connectionSitesOf,
  type ElementTransform,
  elementById,
  elementSpid,
  isShapeElement,
  type ShapeElement,
  type SlideElement,
  type SlideModel,
  shapeById,
} from "../../model/index.ts";
import { rewriteFirst } from "../rewrite.ts";
import { connectorRoute, type Point, type Side } from "./connector-route.ts";
import { setShapeAdjustValues, setShapePresetGeometry } from "./geometry.ts";

/** The changes to a connector's ends. Missing ones keep their connection, and null removes it. */
export interface ConnectionPatch {
  readonly start?: ConnectionEnd | null;
  readonly end?: ConnectionEnd | null;
}

/** Where a connector ends on a shape if its site is unknown. */
const CENTRE: Point = { x: 0.5, y: 0.5 };

const WITH_ELBOWS = /^(?:bent|curved)Connector/;

/** The position of a connection site relative to the target's box, without its rotation or flips. */
function siteOf(target: SlideElement, idx: number): Point | undefined {
  const sites = connectionSitesOf("presetGeometry" in target ? target.presetGeometry : undefined);
  return sites.find((site) => site.idx === idx);
}

function connectionPoint(target: SlideElement, idx: number): Point {
  const { x, y, cx, cy } = target.transform.offset;
  const share = siteOf(target, idx) ?? CENTRE;
  return { x: x + cx * share.x, y: y + cy * share.y };
}

/** The side on which a site is, or to which it is closest. Undefined for an unknown site, which some programs write as -1. */
function sideOf(target: SlideElement, idx: number): Side | undefined {
  const site = siteOf(target, idx);
  if (!site) return undefined;
  const { x, y } = site;
  const distances: readonly (readonly [Side, number])[] = [
    [0, 1 - x],
    [1, 1 - y],
    [2, x],
    [3, y],
  ];
  return distances.reduce((nearest, side) => (side[1] < nearest[1] ? side : nearest))[0];
}

/** Routes an elbow connector so that it is perpendicular to the sides of the shapes at its ends. */
export function followSides(slide: SlideModel, connector: ShapeElement): void {
  const [family] = WITH_ELBOWS.exec(connector.presetGeometry ?? "") ?? [];
  const sideAt = (end: ConnectionEnd | undefined) => {
    const target = end && slide.elements.find((element) => elementSpid(element) === end.id);
    return end && target && sideOf(target, end.idx);
  };
  const [startSide, endSide] = [sideAt(connector.connection?.start), sideAt(connector.connection?.end)];
  if (!family || (startSide === undefined && endSide === undefined)) return;
  const [start, end] = endPoints(connector.transform);
  const { transform, legs, adjust } = connectorRoute(start, end, startSide, endSide);
  connector.transform = transform;
  connector.dirtyTransform = true;
  const preset = `${family}${legs}`;
  if (connector.presetGeometry !== preset) setShapePresetGeometry(slide, connector.id, preset);
  if (adjust) setShapeAdjustValues(slide, connector.id, adjust);
}

/** Routes the connectors of these elements again. Returns how many there were. */
export function updateConnectorsForMoved(slide: SlideModel, movedIds: readonly string[]): number {
  const moved = new Set(movedIds.flatMap((id) => elementById(slide, id) ?? []).map(elementSpid));
  const connectors = slide.elements
    .filter(isShapeElement)
    .filter(({ connection }) => [connection?.start, connection?.end].some((end) => end && moved.has(end.id)));
  if (connectors.length === 0) return 0;

  const targets = new Map(slide.elements.map((element) => [elementSpid(element), element]));
  const gluedPoint = (end: ConnectionEnd | undefined) => {
    const target = end && targets.get(end.id);
    return end && target && connectionPoint(target, end.idx);
  };
  for (const connector of connectors) {
    const [start, end] = endPoints(connector.transform);
    const glue = connector.connection;
    connector.transform = connectorTransform(gluedPoint(glue?.start) ?? start, gluedPoint(glue?.end) ?? end);
    connector.dirtyTransform = true;
    followSides(slide, connector);
  }
  return connectors.length;
}

/** The visible ends of a connector. Elbow connectors are often rotated by a quarter turn, so the rotation counts. */
function endPoints({ offset: { x, y, cx, cy }, rot, flipH, flipV }: ElementTransform): [start: Point, end: Point] {
  const angle = (rot / ANGLE_UNITS_PER_DEGREE / 180) * Math.PI;
  const halfX = (flipH ? -cx : cx) / 2;
  const halfY = (flipV ? -cy : cy) / 2;
  const dx = halfX * Math.cos(angle) - halfY * Math.sin(angle);
  const dy = halfX * Math.sin(angle) + halfY * Math.cos(angle);
  const along = (sign: number) => ({ x: x + cx / 2 + sign * dx, y: y + cy / 2 + sign * dy });
  return [along(-1), along(1)];
}

/** The unrotated frame of a connector that runs from one point to another. */
export function connectorTransform(start: Point, end: Point): ElementTransform {
  const offset = {
    x: Math.round(Math.min(start.x, end.x)),
    y: Math.round(Math.min(start.y, end.y)),
    cx: Math.round(Math.abs(end.x - start.x)),
    cy: Math.round(Math.abs(end.y - start.y)),
  };
  return { offset, rot: 0, flipH: start.x > end.x, flipV: start.y > end.y };
}

/** Sets the shapes at a connector's ends, without moving it. Returns false for other elements. */
export function setElementConnection(slide: SlideModel, elementId: string, patch: ConnectionPatch): boolean {
  const connector = shapeById(slide, elementId);
  const reglue = (xml: string) => rewriteFirst(xml, "p:cNvCxnSpPr", (properties) => patchGlue(properties, patch));
  if (!connector || !foldElement(slide, connector, reglue)) return false;
  const [start, end] = (["start", "end"] as const).map((side) =>
    patch[side] === null ? undefined : (patch[side] ?? connector.connection?.[side]),
  );
  if (start || end) connector.connection = compact({ start, end });
  else delete connector.connection;
  return true;
}

function patchGlue(properties: string, { start, end }: ConnectionPatch): string {
  const kept = (name: string) => ownChildXml(properties, [name]) ?? "";
  const glue = (name: string, site: ConnectionEnd | null | undefined) => {
    if (site === undefined) return kept(name);
    return site ? xmlTag(name, { id: site.id, idx: site.idx }) : "";
  };
  const others = removeChildren(properties, ["a:cxnSpLocks", "a:stCxn", "a:endCxn"]);
  return insertChildAfter(others, [], kept("a:cxnSpLocks") + glue("a:stCxn", start) + glue("a:endCxn", end));
}
