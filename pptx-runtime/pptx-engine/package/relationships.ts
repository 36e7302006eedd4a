/** Adding and removing the entries of relationships parts, as text: every other character stays. */
import {
  appendChild,
  escapeXmlAttr,
  findElement,
  getAttr,
  PACKAGE_RELATIONSHIPS_NS,
  RELATIONSHIP_NS,
  replaceElements,
  XML_DECLARATION,
} from "../xml/index.ts";
import type { PackageArchive } from "./archive.ts";
import { relsPathFor } from "./part-paths.ts";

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
  const mode = external ? ' TargetMode="External"' : "";
  return `<Relationship Id="${escapeXmlAttr(id)}" Type="${escapeXmlAttr(type)}" Target="${escapeXmlAttr(target)}"${mode}/>`;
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
export function appendRel(archive: PackageArchive, partPath: string, rel: NewRelationship): string {
  const relsPath = relsPathFor(partPath);
  const { rid, xml } = appendRelationship(archive.readText(relsPath), rel);
  archive.writeText(relsPath, xml);
  return rid;
}

/** The text of a relationships part without the entries of these ids. */
export function stripRelationships(relsXml: string, ids: ReadonlySet<string>): string {
  return replaceElements(relsXml, "Relationship", (entry) => {
    const id = getAttr(entry, "Id");
    return id !== undefined && ids.has(id) ? "" : entry;
  });
}
