/** Reads comments with replies, as newer programs write them. */
import { parseXml, resolveTarget, type XmlElement } from "../../../../ooxml/index.ts";
import { type PackageArchive, PRESENTATION_PATH } from "../../package/index.ts";
import { UNKNOWN_AUTHOR } from "./authors.ts";
import { THREADED_COMMENTS } from "./comments.ts";

export interface ThreadedComment {
  readonly author: string;
  readonly text: string;
  readonly isResolved: boolean;
  readonly replies: readonly Omit<ThreadedComment, "replies" | "isResolved">[];
}

/** Parses a part with any namespace prefixes. */
function parsePart(xml: string): XmlElement {
  return parseXml(xml, { localNames: true });
}

export function getThreadedComments(archive: PackageArchive, slidePath: string): ThreadedComment[] {
  const paths = [...archive.readRels(slidePath).values()]
    .filter(({ type }) => type === THREADED_COMMENTS)
    .map(({ target }) => resolveTarget(slidePath, target));
  if (paths.length === 0) return [];
  const authors = authorNames(archive);
  const said = (element: XmlElement) => ({
    author: authors.get(element.attr("authorId")) ?? UNKNOWN_AUTHOR.name,
    text: (element.child("txBody")?.all("p") ?? []).map(wordsOf).join("\n"),
  });
  return paths
    .flatMap((path) => archive.derive(path, parsePart)?.child("cmLst")?.all("cm") ?? [])
    .map((comment) => ({
      ...said(comment),
      isResolved: comment.attr("status") === "resolved",
      replies: (comment.child("replyLst")?.all("reply") ?? []).map(said),
    }));
}

function authorNames(archive: PackageArchive): Map<string | undefined, string> {
  const path = archive.relatedPath(PRESENTATION_PATH, "/authors");
  const authors = (path && archive.derive(path, parsePart)?.child("authorLst")?.all("author")) || [];
  return new Map(authors.map((author) => [author.attr("id"), author.attr("name") ?? UNKNOWN_AUTHOR.name]));
}

function wordsOf({ name, text, children }: XmlElement): string {
  return name === "t" ? text : children.map(wordsOf).join("");
}
