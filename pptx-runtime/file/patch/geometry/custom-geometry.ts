/**
 * Writes freeform paths as an `a:custGeom`. They consist of absolute drawing commands with coordinates from 0 to 1
 * within the shape's box.
 */

import { xmlTag } from "../../../../ooxml/index.ts";
import { isRecord } from "../../../../shared/index.ts";
import { fromFraction } from "../units.ts";

/** The attributes for filling and stroking the path of each field, in the order in which the paths are written. */
const PATH_PAINT = {
  path: { fill: "norm", stroke: 1 },
  fillPath: { fill: "norm", stroke: 0 },
  strokePath: { fill: "none", stroke: 1 },
};

const COMMANDS: Readonly<Record<string, { element: string; points: number }>> = {
  M: { element: "a:moveTo", points: 1 },
  L: { element: "a:lnTo", points: 1 },
  C: { element: "a:cubicBezTo", points: 3 },
  Q: { element: "a:quadBezTo", points: 2 },
  Z: { element: "a:close", points: 0 },
};

const TOKEN = /[MLCQZ]|[+-]?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?/g;
const PATH_SPACE = { w: fromFraction(1), h: fromFraction(1) };
const MAX_PATH_LENGTH = 100000;
const MAX_COORDINATE = 100;

function tokenize(path: unknown): string[] {
  if (typeof path !== "string" || path.trim() === "" || path.length > MAX_PATH_LENGTH) {
    throw new Error(`Freeform path must be a non-empty string of at most ${MAX_PATH_LENGTH} characters`);
  }
  if (/[^\s,]/.test(path.replace(TOKEN, ""))) {
    throw new Error("Freeform paths support absolute M/L/C/Q/Z commands only");
  }
  const tokens = path.match(TOKEN);
  if (!tokens) throw new Error("Freeform path requires a moveTo");
  return tokens;
}

function coordinate(token: string | undefined): number {
  const value = Number(token);
  if (!Number.isFinite(value) || Math.abs(value) > MAX_COORDINATE) {
    throw new Error("Freeform coordinates must be finite normalized values within [-100,100]");
  }
  return fromFraction(value);
}

function commandsXml(tokens: readonly string[]): string {
  let xml = "";
  for (let at = 0; at < tokens.length; ) {
    const command = COMMANDS[tokens[at++] ?? ""];
    if (!command || tokens[0] !== "M") {
      throw new Error("Freeform paths must start with M and explicitly name each command");
    }
    let points = "";
    for (let point = 0; point < command.points; point++) {
      points += xmlTag("a:pt", { x: coordinate(tokens[at++]), y: coordinate(tokens[at++]) });
    }
    xml += xmlTag(command.element, {}, points);
  }
  return xml;
}

/**
 * Writes a custom geometry. This also validates the record of `path`, `fillPath` and `strokePath`. The message of an
 * error can be shown to the sender.
 */
export function customGeometryXml(spec: unknown): string {
  if (!isRecord(spec)) throw new Error("customGeometry must be a path object");
  if (Object.keys(spec).some((field) => !Object.hasOwn(PATH_PAINT, field))) {
    throw new Error("Unknown customGeometry field");
  }
  const paths = Object.entries(PATH_PAINT)
    .filter(([field]) => spec[field] !== undefined)
    .map(([field, paint]) => xmlTag("a:path", { ...PATH_SPACE, ...paint }, commandsXml(tokenize(spec[field]))));
  if (paths.length === 0) throw new Error("customGeometry requires path, fillPath or strokePath");
  return (
    '<a:custGeom><a:avLst/><a:gdLst/><a:ahLst/><a:cxnLst/><a:rect l="0" t="0" r="r" b="b"/>' +
    `<a:pathLst>${paths.join("")}</a:pathLst></a:custGeom>`
  );
}
