/**
 * Reads the data part of a diagram. It has points and the connections between them, and the points with content form a
 * tree.
 */

import { sliceSpan, tryParseXml, type XmlElement } from "../../../ooxml/index.ts";
import { compact, getOrCreate, PERCENT_SCALE } from "../../../shared/index.ts";

/**
 * The `a:solidFill` of a point or its text. It is kept as XML, so that scheme colours are resolved together with the
 * shape.
 */
export interface OwnFill {
  readonly xml: string;
  readonly element: XmlElement;
}

/** A piece of text with its own formats. */
export interface DiagramRun {
  readonly text: string;
  readonly color?: OwnFill;
  readonly bold?: boolean;
}

/** A paragraph. */
export interface DiagramText {
  readonly text: string;
  readonly runs: readonly DiagramRun[];
  /** Whether the diagram is read from right to left. */
  readonly rtl?: true;
}

/** A person's changes to the box of a node, relative to the size of that box. */
export interface BoxChange {
  readonly scaleX: number;
  readonly scaleY: number;
  readonly shiftX: number;
  readonly shiftY: number;
}

export interface DiagramNode {
  readonly id: string;
  /** The paragraphs that are not empty. */
  readonly texts: readonly DiagramText[];
  readonly fill?: OwnFill;
  /** Whether the node is an assistant in an organisation chart. */
  readonly asst?: true;
  /** The arrangement of the node's children in an organisation chart: "l", "r", "hang" or "std". */
  readonly hierBranch?: string;
  readonly change?: BoxChange;
  readonly children: readonly DiagramNode[];
}

/** The maximum depth of the tree. Layouts are recursive, and more levels could not be distinguished on a slide. */
const MAX_DEPTH = 200;
const CONTENT_TYPES = new Set([undefined, "node", "asst"]);

export function dataModelOf(dataXml: string): XmlElement | undefined {
  return tryParseXml(dataXml)?.child("dgm:dataModel");
}

export function pointsOf(model: XmlElement | undefined): XmlElement[] {
  return model?.child("dgm:ptLst")?.all("dgm:pt") ?? [];
}

function collectDgmTexts(dataXml: string, point: XmlElement): DiagramText[] {
  const readRun = (run: XmlElement) => {
    const look = run.child("a:rPr");
    const text = run.child("a:t")?.text ?? "";
    return compact<DiagramRun>({ text, color: ownFillOf(dataXml, look), bold: look?.flag("b") });
  };
  return (point.child("dgm:t")?.all("a:p") ?? [])
    .map((paragraph) => {
      const runs = paragraph.all("a:r").map(readRun);
      const rtl = paragraph.child("a:pPr")?.flag("rtl") || undefined;
      return compact<DiagramText>({ runs, text: runs.map(({ text }) => text).join(""), rtl });
    })
    .filter(({ text }) => text !== "");
}

function ownFillOf(dataXml: string, owner: XmlElement | undefined): OwnFill | undefined {
  const fill = owner?.given("a:solidFill");
  return fill && { xml: sliceSpan(dataXml, fill), element: fill };
}

/**
 * Reads the children of the document point. Each point is used only once, so connections in a circle come to an end.
 */
export function readDiagramRoots(dataXml: string): DiagramNode[] {
  const model = dataModelOf(dataXml);
  const points = pointsOf(model);
  const documentPoint = points.find((point) => point.attr("type") === "doc");
  if (!model || !documentPoint) return [];

  const unplaced = new Map(
    points.filter((point) => CONTENT_TYPES.has(point.attr("type"))).map((point) => [idOf(point), point]),
  );
  const childIds = childIdsByParent(model);
  const branchStyles = branchStylesByNode(points);
  const changes = changesByNode(model, points);

  const childrenOf = (parent: XmlElement, depth: number): DiagramNode[] => {
    if (depth > MAX_DEPTH) return [];
    const claimed = (childIds.get(idOf(parent)) ?? []).flatMap((id) => {
      const point = unplaced.get(id);
      unplaced.delete(id);
      return point ?? [];
    });
    return claimed.map((point) =>
      compact<DiagramNode>({
        id: idOf(point),
        texts: collectDgmTexts(dataXml, point),
        fill: ownFillOf(dataXml, point.child("dgm:spPr")),
        asst: point.attr("type") === "asst" || undefined,
        hierBranch: branchStyles.get(idOf(point)),
        change: changes.get(idOf(point)),
        children: childrenOf(point, depth + 1),
      }),
    );
  };
  return childrenOf(documentPoint, 1);
}

function idOf(point: XmlElement): string {
  return point.attr("modelId") ?? "";
}

function childIdsByParent(model: XmlElement): Map<string, string[]> {
  const links = (model.child("dgm:cxnLst")?.all("dgm:cxn") ?? [])
    .filter((link) => (link.attr("type") ?? "parOf") === "parOf")
    .sort((a, b) => (a.int("srcOrd") ?? 0) - (b.int("srcOrd") ?? 0));
  const childIds = new Map<string, string[]>();
  for (const link of links) {
    const [parent, child] = [link.attr("srcId"), link.attr("destId")];
    if (parent !== undefined && child !== undefined) getOrCreate(childIds, parent, () => []).push(child);
  }
  return childIds;
}

/** The arrangement of branches by node. It is specified at presentation points, and the first one counts. */
function branchStylesByNode(points: readonly XmlElement[]): Map<string, string> {
  const styles = new Map<string, string>();
  for (const point of points) {
    const properties = point.attr("type") === "pres" ? point.child("dgm:prSet") : undefined;
    const node = properties?.attr("presAssocID");
    const style = properties?.at("dgm:presLayoutVars", "dgm:hierBranch")?.attr("val");
    if (node && style && style !== "init" && !styles.has(node)) styles.set(node, style);
  }
  return styles;
}

/**
 * Reads the changes to boxes, which are on the presentation points, too. If a node has several, the first changed one
 * is its box.
 */
function changesByNode(model: XmlElement, points: readonly XmlElement[]): Map<string, BoxChange> {
  const changed = new Map<string, BoxChange>();
  for (const point of points) {
    const change = point.attr("type") === "pres" && boxChange(point.child("dgm:prSet"));
    if (change) changed.set(idOf(point), change);
  }
  const changes = new Map<string, BoxChange>();
  if (changed.size === 0) return changes;
  for (const link of model.child("dgm:cxnLst")?.all("dgm:cxn") ?? []) {
    const [node, change] = [link.attr("srcId"), changed.get(link.attr("destId") ?? "")];
    if (link.attr("type") === "presOf" && node && change && !changes.has(node)) changes.set(node, change);
  }
  return changes;
}

function boxChange(properties: XmlElement | undefined): BoxChange | undefined {
  const share = (name: string) => {
    const value = properties?.int(name);
    return value === undefined ? undefined : value / PERCENT_SCALE;
  };
  const [scaleX, scaleY] = [share("custScaleX"), share("custScaleY")];
  const shiftX = (share("custLinFactX") ?? 0) + (share("custLinFactNeighborX") ?? 0);
  const shiftY = (share("custLinFactY") ?? 0) + (share("custLinFactNeighborY") ?? 0);
  if (scaleX === undefined && scaleY === undefined && shiftX === 0 && shiftY === 0) return undefined;
  return { scaleX: scaleX ?? 1, scaleY: scaleY ?? 1, shiftX, shiftY };
}
