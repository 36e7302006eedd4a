/** The presentation's list of comment authors. Each author's comments are numbered across all slides. */
import {
  addContentTypeOverride,
  appendChild,
  findElement,
  findElements,
  getAttr,
  intOr,
  leadingInt,
  PRESENTATION_NS,
  setAttr,
  XML_DECLARATION,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { type PackageArchive, PRESENTATION_PATH } from "../../package/index.ts";
import { presentationContentType } from "../new-parts.ts";
import { relate } from "../part-relations.ts";

export interface CommentAuthor {
  readonly name: string;
  readonly initials: string;
}

/** The key of a comment: its author, and its number among that author's. */
export interface CommentRef {
  readonly authorId: number;
  readonly idx: number;
}

export const UNKNOWN_AUTHOR: CommentAuthor = { name: "Unknown author", initials: "" };

const AUTHORS_PATH = "ppt/commentAuthors.xml";
const EMPTY_AUTHOR_LIST = `${XML_DECLARATION}<p:cmAuthorLst xmlns:p="${PRESENTATION_NS}"></p:cmAuthorLst>`;

function authorEntries(xml: string) {
  return findElements(xml, "p:cmAuthor").map(({ start }) => ({
    start,
    id: leadingInt(getAttr(xml, "id", start)),
    name: getAttr(xml, "name", start) ?? "",
    initials: getAttr(xml, "initials", start) ?? "",
    lastIdx: intOr(getAttr(xml, "lastIdx", start), 0),
  }));
}

export function readAuthors(archive: PackageArchive): Map<number, CommentAuthor> {
  const entries = archive.derive(AUTHORS_PATH, authorEntries) ?? [];
  return new Map(entries.flatMap(({ id, name, initials }) => (id === undefined ? [] : [[id, { name, initials }]])));
}

/** Returns the author's next comment number. An author whose name isn't in the list yet is added. */
export function ensureAuthor(archive: PackageArchive, { name, initials }: CommentAuthor): CommentRef {
  if (!archive.has(AUTHORS_PATH)) {
    addContentTypeOverride(archive, AUTHORS_PATH, presentationContentType("commentAuthors"));
    relate(archive, PRESENTATION_PATH, "commentAuthors", AUTHORS_PATH);
  }
  const xml = archive.readText(AUTHORS_PATH) || EMPTY_AUTHOR_LIST;
  const entries = authorEntries(xml);
  const known = entries.find((entry) => entry.name === name);
  if (known) {
    archive.writeText(AUTHORS_PATH, setAttr(xml, "lastIdx", known.lastIdx + 1, known.start));
    return { authorId: known.id ?? 0, idx: known.lastIdx + 1 };
  }
  const id = entries.reduce((next, entry) => Math.max(next, (entry.id ?? -1) + 1), 0);
  const list = findElement(xml, "p:cmAuthorLst");
  const entry = xmlTag("p:cmAuthor", { id, name, initials, lastIdx: 1, clrIdx: id });
  if (list) archive.writeText(AUTHORS_PATH, appendChild(xml, list, entry));
  return { authorId: id, idx: 1 };
}
