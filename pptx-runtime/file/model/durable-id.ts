/**
 * The ids that agents, views and ops use for an element, which stay the same after edits, saves and reopening. They are
 * computed from the element's XML, and are only unique within a slide.
 */

import { attrOfFirst, type ElementSpan, findElement, findStartTags, getAttr } from "../../../ooxml/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import { creationIdIn, withCreationId } from "../xml/index.ts";
import type { SlideModel } from "./records/deck.ts";
import type { SlideElement } from "./records/elements.ts";

const PROPERTIES = "p:cNvPr";

/**
 * The ids by path. They are kept, since looking for a slide compares the ids of all slides before it, and all decks
 * have the same few paths.
 */
const slideIds = new Map<string, string>();

/** The durable id: "e_" with the start of the element's creation id, or else with its `p:cNvPr` id. */
export function elementDurableId(element: SlideElement): string | null {
  const xml = element.anchor.originalXml;
  return stampedId(xml, findElement(xml, PROPERTIES)) ?? elementCNvPrId(element);
}

/** "e_" and the element's `p:cNvPr` id. This is the older form of its durable id, which is still valid. */
export function elementCNvPrId(element: SlideElement): string | null {
  const xml = element.anchor.originalXml;
  const id = xml ? numericId(xml) : element.nvId;
  return id ? `e_${id}` : null;
}

/** Whether `ref` is one of the element's ids: its model id, its durable id, or the older form with the shape id. */
export function matchesElementRef(element: SlideElement, ref: string): boolean {
  if (ref === element.id) return true;
  if (!ref.startsWith("e_")) return false;
  const shapeId = numericId(element.anchor.originalXml);
  return (shapeId !== undefined && ref === `e_${shapeId}`) || ref === elementDurableId(element);
}

/** The durable id of a slide: "s_" and the number in its file name, or else its whole path. */
export function slideDurableId({ path }: Pick<SlideModel, "path">): string {
  return getOrCreate(
    slideIds,
    path,
    () => `s_${/slide(\d+)\.xml$/.exec(path)?.[1] ?? path.replace(/[^A-Za-z0-9]/g, "_")}`,
  );
}

/**
 * Returns a function for the durable ids of a group's children. It reads the group's XML once, since children have no
 * XML of their own.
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

/** The shape id that a slide's animations and connectors use for an element. */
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

/** The positions of shape properties by id. If several have the same id, the first one counts. */
function propertiesStartsById(xml: string): Map<string | undefined, number> {
  const starts = new Map<string | undefined, number>();
  for (const tag of findStartTags(xml, PROPERTIES)) {
    const id = getAttr(xml, "id", tag.start);
    if (!starts.has(id)) starts.set(id, tag.start);
  }
  return starts;
}
