/**
 * Divides the XML of a slide, layout or master into its elements, so that everything without edits is written
 * unchanged.
 */
import { findStartTag, type NamedSpan, nextTag, type Tag, XmlError } from "../../../ooxml/index.ts";

/** A top-level element of the shape tree. */
interface ShapeSpan extends NamedSpan {
  /** The XML up to the next element, if there is one. */
  readonly gapAfter?: string;
}

/**
 * The parts of the XML. The prefix, each element with the gap after it, and the suffix together are the scanned XML.
 */
export interface SlideScan {
  readonly elements: ShapeSpan[];
  readonly bodyPrefix: string;
  readonly bodySuffix: string;
}

const SHAPE_TREE = "p:spTree";
/**
 * The names of elements that are in the model. All other children of the shape tree remain in the prefix, a gap or the
 * suffix.
 */
const ELEMENT_NAMES: ReadonlySet<string> = new Set([
  "p:sp",
  "p:pic",
  "p:graphicFrame",
  "p:grpSp",
  "p:cxnSp",
  "mc:AlternateContent",
]);
const DEPTH_CHANGE: Readonly<Record<Tag["kind"], number>> = { open: 1, close: -1, empty: 0 };

/**
 * Reads the element at a position and returns where it ends, so that the scan doesn't have to search for the end
 * itself.
 */
type ElementReader = (start: number) => number;

export function scanSlide(xml: string, readElement?: ElementReader): SlideScan {
  const { spans, contentEnd } = scanShapeTree(xml, readElement);
  const elements = spans.map((span, index): ShapeSpan => {
    const gapAfter = xml.slice(span.end, spans[index + 1]?.start ?? span.end);
    return gapAfter ? { ...span, gapAfter } : span;
  });
  return {
    elements,
    bodyPrefix: xml.slice(0, spans[0]?.start ?? contentEnd),
    bodySuffix: xml.slice(spans.at(-1)?.end ?? contentEnd),
  };
}

function scanShapeTree(
  xml: string,
  readElement: ElementReader | undefined,
): { spans: NamedSpan[]; contentEnd: number } {
  const tree = findStartTag(xml, SHAPE_TREE);
  if (tree?.kind !== "open") throw new XmlError("slide xml has no <p:spTree> element");
  const spans: NamedSpan[] = [];
  let extensionsStart: number | undefined;
  let tag = tagInTree(xml, tree.end);
  while (tag.kind !== "close") {
    const { name, start } = tag;
    const isElement = ELEMENT_NAMES.has(name);
    const end = isElement && readElement ? readElement(start) : endOfChild(xml, tag);
    if (isElement) spans.push({ name, start, end });
    if (name === "p:extLst") extensionsStart = start;
    tag = tagInTree(xml, end);
  }
  if (tag.name !== SHAPE_TREE) throw new XmlError(`unexpected closing tag </${tag.name}> at spTree level`);
  // In the schema, the tree's own extension list comes after all elements, including new ones.
  return { spans, contentEnd: extensionsStart ?? tag.start };
}

/** The end of a child. Only the depth counts, and the names of end tags aren't compared. */
function endOfChild(xml: string, opening: Tag): number {
  let tag = opening;
  let depth = DEPTH_CHANGE[tag.kind];
  while (depth > 0) {
    tag = tagInTree(xml, tag.end);
    depth += DEPTH_CHANGE[tag.kind];
  }
  return tag.end;
}

function tagInTree(xml: string, from: number): Tag {
  const tag = nextTag(xml, from);
  if (!tag) throw new XmlError("slide xml: unterminated <p:spTree>");
  return tag;
}
