import { findStartTag, getAttr, resolveTarget } from "../../ooxml/index.ts";
import { type DiagramNode, type PackageArchive, type PassthroughElement, readDiagramRoots } from "../file/index.ts";

/** The texts of a diagram, each indented below its parent. */
export function diagramLines(archive: PackageArchive, slidePath: string, { anchor }: PassthroughElement): string[] {
  const reference = findStartTag(anchor.originalXml, "dgm:relIds");
  const rel = reference && archive.readRels(slidePath).get(getAttr(anchor.originalXml, "r:dm", reference.start) ?? "");
  const data = rel && archive.readText(resolveTarget(slidePath, rel.target));
  return data ? readDiagramRoots(data).flatMap((root) => nodeLines(root, 0)) : [];
}

function nodeLines({ texts, children }: DiagramNode, depth: number): string[] {
  const indent = "  ".repeat(depth);
  const words = texts.flatMap(({ text }) => text.trim() || []);
  return [
    ...words.map((text, at) => `${indent}${at === 0 ? "-" : " "} ${text}`),
    ...children.flatMap((child) => nodeLines(child, words.length > 0 ? depth + 1 : depth)),
  ];
}
