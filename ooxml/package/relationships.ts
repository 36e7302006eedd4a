/** Adds and removes relationships in the text of their part. All other text stays unchanged. */
import {
  appendChild,
  findElement,
  getAttr,
  PACKAGE_RELATIONSHIPS_NS,
  RELATIONSHIP_NS,
  replaceElements,
  XML_DECLARATION,
  xmlTag,
} from "../xml/index.ts";
import { ensureDefaultContentType, overrideContentType, RELATIONSHIPS_CONTENT_TYPE } from "./content-types.ts";
import { relsPathFor, resolveTarget } from "./part-paths.ts";
import type { PackageRelationship, PartStore } from "./part-store.ts";

export interface NewRelationship {
  /** The id. By default, a free one is used. */
  readonly id?: string;
  /** The full type URI; see `relationshipType`. */
  readonly type: string;
  /** The unescaped target. For parts, this is the result of `relativeTarget`. */
  readonly target: string;
  readonly external?: boolean;
}

/** The type URI of a standard kind of relationship: "image", "slideLayout", "hyperlink". */
export function relationshipType(kind: string): string {
  return `${RELATIONSHIP_NS}/${kind}`;
}

function relationshipXml(id: string, { type, target, external }: NewRelationship): string {
  return xmlTag("Relationship", { Id: id, Type: type, Target: target, TargetMode: external ? "External" : undefined });
}

/** Creates a relationships part. Entries without an id are numbered by their position, beginning with "rId1". */
export function relationshipsXml(rels: readonly NewRelationship[] = []): string {
  const entries = rels.map((rel, index) => relationshipXml(rel.id ?? `rId${index + 1}`, rel)).join("");
  return `${XML_DECLARATION}<Relationships xmlns="${PACKAGE_RELATIONSHIPS_NS}">${entries}</Relationships>`;
}

const NUMBERED_ID = /\bId\s*=\s*["']rId(\d+)["']/g;

/** The next number after the highest "rId" in a relationships part. Ids with another form are ignored. */
function nextRelationshipId(relsXml: string): string {
  let highest = 0;
  for (const [, digits] of relsXml.matchAll(NUMBERED_ID)) highest = Math.max(highest, Number(digits));
  return `rId${highest + 1}`;
}

/**
 * Adds a relationship to the text of a relationships part, and returns both the text and the id. Without a text, a new
 * part is created.
 */
export function appendRelationship(relsXml: string | undefined, rel: NewRelationship): { rid: string; xml: string } {
  const xml = relsXml || relationshipsXml();
  const rid = rel.id ?? nextRelationshipId(xml);
  const root = findElement(xml, "Relationships");
  return { rid, xml: root ? appendChild(xml, root, relationshipXml(rid, rel)) : xml };
}

/** Adds a relationship to a part and returns its id. An equal one isn't reused. */
export function appendRel(archive: PartStore, partPath: string, rel: NewRelationship): string {
  const { rid, xml } = appendRelationship(archive.readText(relsPathFor(partPath)), rel);
  writeRels(archive, partPath, xml);
  return rid;
}

/**
 * Stores the relationships of a part. Some packages register each of these parts separately, so a new one needs its own
 * content type.
 */
export function writeRels(archive: PartStore, partPath: string, content: string | Uint8Array): void {
  const relsPath = relsPathFor(partPath);
  if (!archive.has(relsPath) && !overrideContentType(archive, relsPath))
    ensureDefaultContentType(archive, "rels", RELATIONSHIPS_CONTENT_TYPE, "first");
  if (typeof content === "string") archive.writeText(relsPath, content);
  else archive.entries.set(relsPath, content);
}

/** Removes the relationships with these ids from the text of a relationships part. */
export function stripRelationships(relsXml: string, ids: ReadonlySet<string>): string {
  return replaceElements(relsXml, "Relationship", (entry) => {
    const id = getAttr(entry, "Id");
    return id !== undefined && ids.has(id) ? "" : entry;
  });
}

/** Whether a relationship leads to a target outside of the package. */
export function isExternal(rel: PackageRelationship | undefined): boolean {
  return rel?.targetMode === "External";
}

/** A free id, which fills a gap in the numbering, unlike that of `appendRel`. */
export function lowestFreeRelId(rels: ReadonlyMap<string, PackageRelationship>): string {
  let number = 1;
  while (rels.has(`rId${number}`)) number++;
  return `rId${number}`;
}

/** The relationships from one part to another. */
export function relsLeadingTo(archive: PartStore, from: string, to: string): PackageRelationship[] {
  return [...archive.readRels(from).values()].filter(
    (rel) => !isExternal(rel) && resolveTarget(from, rel.target) === to,
  );
}
