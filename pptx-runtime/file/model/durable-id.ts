/**
 * The identifiers by which agents, views and ops name an element across edits, saves and reopenings. They are derived
 * from the element's XML on every call and are unique within one slide at most.
 */

import { attrOfFirst, type ElementSpan, findElement, findStartTags, getAttr } from "../../../ooxml/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import { creationIdIn, withCreationId } from "../xml/index.ts";
import type { SlideModel } from "./records/deck.ts";
import type { SlideElement } from "./records/elements.ts";

const PROPERTIES = "p:cNvPr";

/** Finding a slide by its id asks for that of every slide before it. All decks use the same few paths. */
const slideIds = new Map<string, string>();

/** "e_" and the start of the element's creation id, else "e_" and its `p:cNvPr` id. */
export function elementDurableId(element: SlideElement): string | null {
  const xml = element.anchor.originalXml;
  return stampedId(xml, findElement(xml, PROPERTIES)) ?? elementCNvPrId(element);
}

/** "e_" and the element's `p:cNvPr` id: the older form of its durable id, which still names it. */
export function elementCNvPrId(element: SlideElement): string | null {
  const xml = element.anchor.originalXml;
  const id = xml ? numericId(xml) : element.nvId;
  return id ? `e_${id}` : null;
}

/** Whether `ref` is the element's id, its durable id, or the "e_" and shape id that it had before it was stamped. */
export function matchesElementRef(element: SlideElement, ref: string): boolean {
  if (ref === element.id) return true;
  if (!ref.startsWith("e_")) return false;
  const shapeId = numericId(element.anchor.originalXml);
  return (shapeId !== undefined && ref === `e_${shapeId}`) || ref === elementDurableId(element);
}

/** "s_" and the number in the slide's file name, else "s_" and its whole path. */
export function slideDurableId({ path }: Pick<SlideModel, "path">): string {
  return getOrCreate(
    slideIds,
    path,
    () => `s_${/slide(\d+)\.xml$/.exec(path)?.[1] ?? path.replace(/[^A-Za-z0-9]/g, "_")}`,
  );
}

/**
 * Returns for any child of the group, after one pass over its XML: a child has none of its own, so its creation id is
 * looked for there.
 */
export function groupChildDurableIds(group: SlideElement): (child: SlideElement) => string | null {
  const xml = group.anchor.originalXml;
  const starts = propertiesStartsById(xml);
  return (child) => {
    const start = child.nvId ? starts.get(child.nvId) : undefined;
    const properties = start === undefined ? undefined : findElement(xml, PROPERTIES, start);
    return stampedId(xml, properties) ?? elementDurableId(child);
  };
}

/**
 * Makes an element's durable id independent of its `p:cNvPr` id, which other programs renumber. This writes into
 * the element's anchor, which therefore must not be shared with an earlier state of the document.
 */
export function ensureCreationId(element: SlideElement): void {
  const stamped = withCreationId(element.anchor.originalXml);
  if (stamped !== element.anchor.originalXml) element.anchor.originalXml = stamped;
}

/** The shape id by which a slide's timing and connectors name an element. */
export function elementSpid(element: SlideElement): number | null {
  const id = numericId(element.anchor.originalXml);
  return id === undefined ? null : Number(id);
}

function stampedId(xml: string, properties: ElementSpan | undefined): string | undefined {
  const guid = properties && creationIdIn(xml, properties);
  return guid && `e_${guid.slice(0, 8).toLowerCase()}`;
}

function numericId(xml: string): string | undefined {
  const id = attrOfFirst(xml, PROPERTIES, "id");
  return id && /^\d+$/.test(id) ? id : undefined;
}

/** The offsets of shape properties by id. The first counts if several have the same. */
function propertiesStartsById(xml: string): Map<string | undefined, number> {
  const starts = new Map<string | undefined, number>();
  for (const tag of findStartTags(xml, PROPERTIES)) {
    const id = getAttr(xml, "id", tag.start);
    if (!starts.has(id)) starts.set(id, tag.start);
  }
  return starts;
}
