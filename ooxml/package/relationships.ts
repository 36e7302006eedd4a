/** Adding and removing the entries of relationships parts, as text: every other character stays. */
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
  /** Left out, a free one is given. */
  readonly id?: string;
  /** The full type URI; see `relationshipType`. */
  readonly type: string;
  /** Unescaped; for a part, as `relativeTarget` gives it. */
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

/** A whole new relationships part. Entries that bring no id are numbered by their position, from "rId1". */
export function relationshipsXml(rels: readonly NewRelationship[] = []): string {
  const entries = rels.map((rel, index) => relationshipXml(rel.id ?? `rId${index + 1}`, rel)).join("");
  return `${XML_DECLARATION}<Relationships xmlns="${PACKAGE_RELATIONSHIPS_NS}">${entries}</Relationships>`;
}

const NUMBERED_ID = /\bId\s*=\s*["']rId(\d+)["']/g;

/** One past the highest "rId" number of a relationships part; ids of other forms don't count. */
function nextRelationshipId(relsXml: string): string {
  let highest = 0;
  for (const [, digits] of relsXml.matchAll(NUMBERED_ID)) highest = Math.max(highest, Number(digits));
  return `rId${highest + 1}`;
}

/** The text of a relationships part (a new one, when there is none) with one more entry, and that entry's id. */
export function appendRelationship(relsXml: string | undefined, rel: NewRelationship): { rid: string; xml: string } {
  const xml = relsXml || relationshipsXml();
  const rid = rel.id ?? nextRelationshipId(xml);
  const root = findElement(xml, "Relationships");
  return { rid, xml: root ? appendChild(xml, root, relationshipXml(rid, rel)) : xml };
}

/** Gives a part one more relationship, even when it has an equal one, and returns the id. */
export function appendRel(archive: PartStore, partPath: string, rel: NewRelationship): string {
  const { rid, xml } = appendRelationship(archive.readText(relsPathFor(partPath)), rel);
  writeRels(archive, partPath, xml);
  return rid;
}

/** Stores the relationships of a part. Some producers register such parts one by one, and leave a new one no type. */
export function writeRels(archive: PartStore, partPath: string, content: string | Uint8Array): void {
  const relsPath = relsPathFor(partPath);
  if (!archive.has(relsPath) && !overrideContentType(archive, relsPath))
    ensureDefaultContentType(archive, "rels", RELATIONSHIPS_CONTENT_TYPE, "first");
  if (typeof content === "string") archive.writeText(relsPath, content);
  else archive.entries.set(relsPath, content);
}

/** The text of a relationships part without the entries of these ids. */
export function stripRelationships(relsXml: string, ids: ReadonlySet<string>): string {
  return replaceElements(relsXml, "Relationship", (entry) => {
    const id = getAttr(entry, "Id");
    return id !== undefined && ids.has(id) ? "" : entry;
  });
}

/** Whether a relationship leads out of the package. */
export function isExternal(rel: PackageRelationship | undefined): boolean {
  return rel?.targetMode === "External";
}

/** Unlike the id that `appendRel` gives, this one fills a gap in the numbering. */
export function lowestFreeRelId(rels: ReadonlyMap<string, PackageRelationship>): string {
  let number = 1;
  while (rels.has(`rId${number}`)) number++;
  return `rId${number}`;
}

/** The relationships by which one part leads to another. */
export function relsLeadingTo(archive: PartStore, from: string, to: string): PackageRelationship[] {
  return [...archive.readRels(from).values()].filter(
    (rel) => !isExternal(rel) && resolveTarget(from, rel.target) === to,
  );
}
