/** An `a:custGeom` as path strings in fractions of the element's box. */
import { roundTo, unlessEmpty } from "../../../shared/index.ts";
import type { XmlElement } from "../../xml/index.ts";
import type { Sides } from "../sides.ts";
import { evalGuides, type Guide, type TokenResolver } from "./guides.ts";
import { withHolesReversed } from "./holes.ts";
import { type PathCommand, toAbsCmds } from "./path-commands.ts";

/**
 * Path data of absolute M, L, Q, C and Z commands, separated by spaces, in which the element's box spans 0 to 1 on
 * both axes. At least one field is present.
 */
export interface CustomGeometryModel {
  /** Filled and stroked. */
  path?: string;
  /** A path that is only filled. */
  fillPath?: string;
  /** A path that is only stroked. */
  strokePath?: string;
  /** Faces of the filled area that look lit or shaded, as of a cube. Read only: no edit states them. */
  litPath?: string;
  shadedPath?: string;
  /** The distances of the text from the sides of the box, as fractions of it. Read only, and absent if it fills the box. */
  textMargins?: Sides;
}

const DECIMALS = 5;
const SCALE = 10 ** DECIMALS;
/** Room for the longest number, with its sign and the space before it. */
const NUMBER_SIZE = 24;

const SPACE = 0x20;
const POINT = 0x2e;
const ZERO = 0x30;

interface ResolvedPath {
  /** The path's own coordinate space; zero where it has none. */
  readonly space: { readonly x: number; readonly y: number };
  readonly field: "path" | "fillPath" | "strokePath" | undefined;
  readonly face: "litPath" | "shadedPath" | undefined;
  readonly commands: readonly PathCommand[];
}

const UNSTROKED = new Set(["0", "false", "none"]);
const FACES = new Map<string | undefined, ResolvedPath["face"]>([
  ["lighten", "litPath"],
  ["lightenLess", "litPath"],
  ["darken", "shadedPath"],
  ["darkenLess", "shadedPath"],
]);

/** Reads an `a:custGeom` for an element of the given size in EMU; absent when it draws nothing. */
export function parseCustGeom(
  custGeom: XmlElement | undefined,
  width: number,
  height: number,
): CustomGeometryModel | undefined {
  if (!custGeom) return undefined;
  const resolve = evalGuides(readGuides(custGeom), width, height);
  const paths = (custGeom.child("a:pathLst")?.all("a:path") ?? []).map(
    (path): ResolvedPath => ({
      space: { x: Number(path.attr("w")) || 0, y: Number(path.attr("h")) || 0 },
      field: paintedField(path),
      face: FACES.get(path.attr("fill")),
      commands: toAbsCmds(path, resolve),
    }),
  );
  const sharedWidth = width || maxCoord(paths, "x") || 1;
  const sharedHeight = height || maxCoord(paths, "y") || 1;

  const geometry: CustomGeometryModel = {};
  for (const { space, field, face, commands } of paths) {
    if (!field || commands.length === 0) continue;
    const wound = field === "strokePath" ? commands : withHolesReversed(commands);
    const text = pathText(wound, space.x || sharedWidth, space.y || sharedHeight);
    for (const name of face ? [field, face] : [field]) {
      geometry[name] = geometry[name] ? `${geometry[name]} ${text}` : text;
    }
  }
  const textMargins = readTextMargins(custGeom.child("a:rect"), resolve, width, height);
  return unlessEmpty(geometry) && { ...geometry, ...(textMargins && { textMargins }) };
}

/** Reads the rectangle of the text. Some programs write an empty one, which stands for the whole box. */
function readTextMargins(
  rect: XmlElement | undefined,
  resolve: TokenResolver,
  width: number,
  height: number,
): Sides | undefined {
  if (!rect || width <= 0 || height <= 0) return undefined;
  const [left, right] = [resolve(rect.attr("l")) / width, resolve(rect.attr("r")) / width];
  const [top, bottom] = [resolve(rect.attr("t")) / height, resolve(rect.attr("b")) / height];
  const margins = { l: left, t: top, r: 1 - right, b: 1 - bottom };
  const fillsBox = Object.values(margins).every((margin) => Math.abs(margin) < 1 / SCALE);
  return fillsBox || right <= left || bottom <= top ? undefined : margins;
}

function readGuides(custGeom: XmlElement): Guide[] {
  return custGeom.children
    .filter((list) => list.name === "a:avLst" || list.name === "a:gdLst")
    .flatMap((list) => list.all("a:gd"))
    .map((guide) => ({ name: guide.attr("name") ?? "", fmla: guide.attr("fmla") ?? "" }))
    .filter(({ name, fmla }) => name !== "" && fmla !== "");
}

function paintedField(path: XmlElement): ResolvedPath["field"] {
  const filled = path.attr("fill") !== "none";
  if (UNSTROKED.has(path.attr("stroke") ?? "")) return filled ? "fillPath" : undefined;
  return filled ? "path" : "strokePath";
}

/** The greatest coordinate on an axis of paths without a coordinate space of their own. */
function maxCoord(paths: readonly ResolvedPath[], axis: "x" | "y"): number {
  return paths
    .filter((path) => path.space[axis] === 0)
    .flatMap((path) => path.commands.flatMap((command) => command.points))
    .reduce((largest, point) => Math.max(largest, point[axis]), 0);
}

/**
 * Path commands as text. The digits are written by hand: a freeform has thousands of numbers, and a string made for
 * each is slow to make and to collect. "M 0 0.5 L 1 1 Z": every coordinate is a fraction of the width or the height.
 */
function pathText(commands: readonly PathCommand[], width: number, height: number): string {
  const size = commands.reduce((sum, { points }) => sum + 2 + points.length * 2 * NUMBER_SIZE, 0);
  const text = Buffer.allocUnsafe(size);
  let at = 0;
  for (const { letter, points } of commands) {
    text[at++] = SPACE;
    text[at++] = letter.charCodeAt(0);
    for (const { x, y } of points) {
      at = writeFraction(text, at, x / width);
      at = writeFraction(text, at, y / height);
    }
  }
  return text.toString("latin1", 1, at);
}

/** Writes a space and the rounded number, and tells where they end. */
function writeFraction(text: Buffer, start: number, fraction: number): number {
  if (!(fraction >= 0 && fraction <= 1)) return start + text.write(` ${drawable(fraction)}`, start, "latin1");
  const units = Math.floor(fraction * SCALE + 0.5);
  let at = start;
  text[at++] = SPACE;
  text[at++] = ZERO + Math.floor(units / SCALE);
  let rest = units % SCALE;
  if (rest > 0) text[at++] = POINT;
  for (; rest > 0; rest = (rest * 10) % SCALE) text[at++] = ZERO + Math.floor((rest * 10) / SCALE);
  return at;
}

/** Formulas can overflow; a path string holds only numbers that can be drawn. */
function drawable(fraction: number): number {
  const value = roundTo(fraction, DECIMALS);
  return Math.abs(value) < 1e21 ? value : 0;
}
