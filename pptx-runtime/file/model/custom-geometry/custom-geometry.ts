/** An `a:custGeom` as path strings in fractions of the element's box. */

import type { XmlElement } from "../../../../ooxml/index.ts";
import { unlessEmpty } from "../../../../shared/index.ts";
import type { CustomGeometryModel } from "../records/geometry.ts";
import { evalGuides, type Guide } from "./guides.ts";
import { withHolesReversed } from "./holes.ts";
import { type PathCommand, toAbsCmds } from "./path-commands.ts";
import { pathText } from "./path-text.ts";

interface ResolvedPath {
  /** The path's own coordinate space; zero where it has none. */
  readonly space: { readonly x: number; readonly y: number };
  readonly field: keyof CustomGeometryModel | undefined;
  readonly commands: readonly PathCommand[];
}

const UNSTROKED = new Set(["0", "false", "none"]);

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
      commands: toAbsCmds(path, resolve),
    }),
  );
  const sharedWidth = width || maxCoord(paths, "x") || 1;
  const sharedHeight = height || maxCoord(paths, "y") || 1;

  const geometry: CustomGeometryModel = {};
  for (const { space, field, commands } of paths) {
    if (!field || commands.length === 0) continue;
    const wound = field === "strokePath" ? commands : withHolesReversed(commands);
    const text = pathText(wound, space.x || sharedWidth, space.y || sharedHeight);
    geometry[field] = geometry[field] ? `${geometry[field]} ${text}` : text;
  }
  return unlessEmpty(geometry);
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

/** How far the paths that have no coordinate space of their own on an axis reach along it. */
function maxCoord(paths: readonly ResolvedPath[], axis: "x" | "y"): number {
  return paths
    .filter((path) => path.space[axis] === 0)
    .flatMap((path) => path.commands.flatMap((command) => command.points))
    .reduce((largest, point) => Math.max(largest, point[axis]), 0);
}
