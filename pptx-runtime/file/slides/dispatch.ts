/** Chooses the function that reads each child of a shape tree or a group. */

import { equationText, XmlElement } from "../../../ooxml/index.ts";
import { compact, sumOf } from "../../../shared/index.ts";
import {
  detachedAnchor,
  type ElementAnchor,
  type GroupElement,
  type PassthroughElement,
  parseConnector,
  parsePicture,
  parseSpShape,
  parseXfrm,
  type SlideElement,
  type SlideParseContext,
  uid,
} from "../model/index.ts";
import { graphicFramePassthrough } from "./graphic-frame.ts";
import { parseGroup } from "./group.ts";

const MAX_TEXT_LENGTH = 50_000;

interface ElementKind {
  /** The name of the child with the element's non-visual properties. */
  readonly nvPr: string;
  readonly parse: (node: XmlElement, anchor: ElementAnchor, ctx: SlideParseContext) => SlideElement;
}

const ELEMENT_KINDS: ReadonlyMap<string, ElementKind> = new Map<string, ElementKind>([
  ["p:sp", { nvPr: "p:nvSpPr", parse: parseSpShape }],
  ["p:pic", { nvPr: "p:nvPicPr", parse: parsePicture }],
  ["p:grpSp", { nvPr: "p:nvGrpSpPr", parse: (node, anchor, ctx) => parseGroup(node, anchor, ctx, parseGroupChild) }],
  ["p:graphicFrame", { nvPr: "p:nvGraphicFramePr", parse: graphicFramePassthrough }],
  ["p:cxnSp", { nvPr: "p:nvCxnSpPr", parse: parseConnector }],
]);

/**
 * The kinds of elements that represent a branch of alternate content if it has several elements. The first one in this
 * list is used.
 */
export const ALTERNATIVE_KINDS = ["p:graphicFrame", "p:pic", "p:sp", "p:grpSp", "p:cxnSp"];

/**
 * Reads the shapes of a part one after another. If a slide has far more text than it could show, laying it out would
 * take minutes, so the remaining shapes are shown without their text.
 */
export function shapeReader(ctx: SlideParseContext): (node: XmlElement, anchor: ElementAnchor) => SlideElement {
  let textLeft = MAX_TEXT_LENGTH;
  return (node, anchor) => {
    const length = textLengthOf(node);
    if (length > textLeft) {
      const frame = node.child("p:xfrm");
      return { ...silentPassthrough(anchor, node), noChip: false, ...(frame && { transform: parseXfrm(frame) }) };
    }
    textLeft -= length;
    return parseShapeNode(node, anchor, ctx);
  };
}

function textLengthOf({ text, children }: XmlElement): number {
  return text.length + sumOf(children.map(textLengthOf));
}

/**
 * Reads a top-level element. This always returns one, since the XML of hidden, empty or unknown content must be saved,
 * too.
 */
function parseShapeNode(node: XmlElement, anchor: ElementAnchor, ctx: SlideParseContext): SlideElement {
  if (node.name === "mc:AlternateContent") return parseAlternateContent(node, anchor, ctx);
  const kind = ELEMENT_KINDS.get(node.name);
  return kind && node.isGiven && !isHidden(node, kind)
    ? kind.parse(node, anchor, ctx)
    : silentPassthrough(anchor, node);
}

/** Reads a group's child. Hidden and unknown ones are left out, since the group's XML still has them. */
function parseGroupChild(node: XmlElement, ctx: SlideParseContext): SlideElement | undefined {
  const kind = ELEMENT_KINDS.get(node.name);
  const isAlternate = node.name === "mc:AlternateContent";
  const properties = isAlternate ? firstDescendant(node, "p:cNvPr") : kind && node.at(kind.nvPr, "p:cNvPr");
  const parse = isAlternate ? parseAlternateContent : kind?.parse;
  if (!parse || properties?.flag("hidden")) return undefined;
  const child = parse(node, detachedAnchor(), ctx);
  const nvId = properties?.attr("id");
  if (nvId !== undefined) child.nvId = nvId;
  return child;
}

function firstDescendant(node: XmlElement, name: string): XmlElement | undefined {
  for (const child of node.children) {
    const found = child.name === name ? child : firstDescendant(child, name);
    if (found) return found;
  }
  return undefined;
}

function isHidden(node: XmlElement, kind: ElementKind): boolean {
  return node.at(kind.nvPr, "p:cNvPr")?.flag("hidden") === true;
}

/**
 * Reads alternate content. Of its choices only tables and charts are supported; anything else is shown by its fallback.
 * If that is empty, the choice's own shape at least has its text.
 */
function parseAlternateContent(node: XmlElement, anchor: ElementAnchor, ctx: SlideParseContext): SlideElement {
  const choices = node.all("mc:Choice");
  for (const choice of choices) {
    const frame = choice.child("p:graphicFrame");
    const element = frame && graphicFramePassthrough(frame, anchor, ctx);
    if (element && element.type !== "passthrough") return element;
  }
  const fallback = shownIn(node.child("mc:Fallback"));
  const shown = fallback ?? choices.flatMap((choice) => shownIn(choice) ?? [])[0];
  if (!fallback && shown?.name === "p:sp" && firstDescendant(shown, "a14:m")) return keptEquation(shown, anchor, ctx);
  if (shown?.name === "p:grpSp") return keptGroup(shown, anchor, ctx);
  const kind = shown && ELEMENT_KINDS.get(shown.name);
  return kind ? kind.parse(shown, anchor, ctx) : silentPassthrough(anchor);
}

function shownIn(branch: XmlElement | undefined): XmlElement | undefined {
  return ALTERNATIVE_KINDS.flatMap((name) => (name === "p:graphicFrame" ? [] : (branch?.child(name) ?? [])))[0];
}

/**
 * A group that can't be edited: each alternative has children of its own, so an edit of one couldn't be applied to the
 * other.
 */
function keptGroup(node: XmlElement, anchor: ElementAnchor, ctx: SlideParseContext): PassthroughElement {
  return keptPreview(parseGroup(node, detachedAnchor(), ctx, parseGroupChild), anchor);
}

function keptPreview(previewGroup: GroupElement, anchor: ElementAnchor): PassthroughElement {
  const { transform, name } = previewGroup;
  return compact<PassthroughElement>({
    id: uid("pt"),
    type: "passthrough",
    anchor,
    transform,
    name,
    kind: "unknown",
    noChip: true,
    previewGroup,
  });
}

/**
 * A text with equations of which there is no picture. They are shown in one line each, and the text can't be edited, since
 * that would leave only these lines of them.
 */
function keptEquation(node: XmlElement, anchor: ElementAnchor, ctx: SlideParseContext): PassthroughElement {
  const shape = parseSpShape(inLines(node), detachedAnchor(), ctx);
  const { transform, name } = shape;
  const { offset } = transform;
  const children = [{ ...shape, transform: { offset, rot: 0, flipH: false, flipV: false } }];
  const group = compact({ id: uid("grp"), anchor: detachedAnchor(), transform, name, children, childOffset: offset });
  return keptPreview({ type: "group", ...group }, anchor);
}

function inLines(element: XmlElement): XmlElement {
  const { name, children, start, end } = element;
  if (name !== "a14:m") return element.withChildren(children.map(inLines));
  const looks = firstDescendant(element, "a:rPr");
  const text = new XmlElement("a:t", [], [], equationText(element), start, end);
  return new XmlElement("a:r", [], looks ? [looks, text] : [text], "", start, end);
}

function silentPassthrough(anchor: ElementAnchor, node?: XmlElement): PassthroughElement {
  const properties = node?.child("p:spPr") ?? node?.child("p:grpSpPr");
  const transform = parseXfrm(properties?.child("a:xfrm"));
  return { id: uid("pt"), type: "passthrough", anchor, transform, kind: "unknown", noChip: true };
}
