/**
 * Reviewers' comments. There is a list for each slide that has any. They are only in the package and not in the model.
 */

import {
  addContentTypeOverride,
  appendChild,
  decodeCharRefs,
  escapeXmlText,
  findElement,
  findElements,
  getAttr,
  innerXml,
  intOr,
  leadingInt,
  nextPartNumber,
  PRESENTATION_NS,
  patchAttrs,
  replaceElements,
  replaceSpan,
  sliceSpan,
  XML_DECLARATION,
  xmlTag,
} from "../../../../ooxml/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { type PackageArchive, removeRelationshipAndCollectOwnedTarget } from "../../package/index.ts";
import { presentationContentType } from "../new-parts.ts";
import { type RelatedPart, relate, relatedParts } from "../part-relations.ts";
import { type CommentAuthor, type CommentRef, ensureAuthor, readAuthors, UNKNOWN_AUTHOR } from "./authors.ts";

export interface SlideComment extends CommentRef {
  readonly author: string;
  readonly initials: string;
  /** The time as written; ISO 8601 in UTC for comments added here. */
  readonly dt: string;
  readonly text: string;
}

export interface NewComment {
  readonly author: string;
  readonly text: string;
  /** The author's initials. By default, they are taken from the name. */
  readonly initials?: string;
}

export const THREADED_COMMENTS = "http://schemas.microsoft.com/office/2018/10/relationships/comments";
const EMPTY_COMMENT_LIST = `${XML_DECLARATION}<p:cmLst xmlns:p="${PRESENTATION_NS}"></p:cmLst>`;

export function commentListOf(archive: PackageArchive, slidePath: string): RelatedPart | undefined {
  return relatedParts(archive, slidePath, "comments")[0];
}

export function getSlideComments(archive: PackageArchive, slidePath: string): SlideComment[] {
  const list = commentListOf(archive, slidePath);
  const xml = list && archive.readText(list.path);
  if (!xml) return [];
  const authors = readAuthors(archive);
  return findElements(xml, "p:cm").map((span) => parseComment(sliceSpan(xml, span), authors));
}

/**
 * Tells whether a slide has threaded comments. Newer programs write these into parts of another type, which are left
 * alone.
 */
export function hasThreadedComments(archive: PackageArchive, slidePath: string): boolean {
  return [...archive.readRels(slidePath).values()].some(({ type }) => type === THREADED_COMMENTS);
}

function parseComment(comment: string, authors: ReadonlyMap<number, CommentAuthor>): SlideComment {
  const { authorId, idx } = refOf(comment);
  const { name, initials } = authors.get(authorId) ?? UNKNOWN_AUTHOR;
  const body = findElement(comment, "p:text");
  const text = body ? decodeCharRefs(innerXml(comment, body)) : "";
  return { authorId, author: name, initials, dt: getAttr(comment, "dt") ?? "", idx, text };
}

function refOf(element: string): CommentRef {
  return { authorId: intOr(getAttr(element, "authorId"), 0), idx: intOr(getAttr(element, "idx"), 0) };
}

function sameRef(a: CommentRef, b: CommentRef): boolean {
  return a.authorId === b.authorId && a.idx === b.idx;
}

/**
 * Adds a comment. Returns null, without writing anything, if the slide doesn't exist or its comment list can't be read.
 */
export function addSlideComment(
  { deck, archive }: OpenedPptx,
  slideIndex: number,
  { author, text, initials = initialsOf(author) }: NewComment,
): SlideComment | null {
  const slide = deck.slides[slideIndex];
  if (!slide) return null;
  const path = commentListOf(archive, slide.path)?.path ?? createCommentList(archive, slide.path);
  const xml = archive.readText(path) ?? "";
  const list = findElement(xml, "p:cmLst");
  if (!list) return null;

  const { authorId, idx } = ensureAuthor(archive, { name: author, initials });
  const dt = new Date().toISOString();
  // The markers are placed along a diagonal, so that they don't cover each other.
  const offset = 10 + 6 * (findElements(xml, "p:cm").length % 8);
  const content = `<p:pos x="${offset}" y="${offset}"/><p:text>${escapeXmlText(text)}</p:text>`;
  archive.writeText(path, appendChild(xml, list, xmlTag("p:cm", { authorId, dt, idx }, content)));
  return { authorId, author, initials, dt, idx, text };
}

function initialsOf(name: string): string {
  const firstLetters = name.split(/\s+/).map(([first = ""]) => first);
  return firstLetters.join("").toUpperCase();
}

function writeCommentList(archive: PackageArchive, xml: string): string {
  const path = `ppt/comments/comment${nextPartNumber(archive, /^ppt\/comments\/comment(\d+)\.xml$/)}.xml`;
  archive.writeText(path, xml);
  addContentTypeOverride(archive, path, presentationContentType("comments"));
  return path;
}

/** Copies a comment list. The copied comments get new numbers. Undefined if there is no list at the path. */
export function copyCommentList(archive: PackageArchive, listPath: string): string | undefined {
  const xml = archive.readText(listPath);
  if (!xml) return undefined;
  const path = writeCommentList(archive, xml);
  adoptComments(archive, path, Object.fromEntries(readAuthors(archive)));
  return path;
}

function createCommentList(archive: PackageArchive, slidePath: string): string {
  const path = writeCommentList(archive, EMPTY_COMMENT_LIST);
  relate(archive, slidePath, "comments", path);
  return path;
}

/** Deletes a comment, and the list with its last one. Authors are kept, and no number is used twice. */
export function deleteSlideComment({ deck, archive }: OpenedPptx, slideIndex: number, ref: CommentRef): boolean {
  const slide = deck.slides[slideIndex];
  const list = slide && commentListOf(archive, slide.path);
  if (!slide || !list) return false;
  const xml = archive.readText(list.path) ?? "";
  const comments = findElements(xml, "p:cm");
  const doomed = comments.find(({ start }) =>
    (["authorId", "idx"] as const).every((name) => leadingInt(getAttr(xml, name, start)) === ref[name]),
  );
  if (!doomed) return false;
  archive.writeText(list.path, replaceSpan(xml, doomed, ""));
  if (comments.length === 1) removeRelationshipAndCollectOwnedTarget(archive, slide.path, list.id);
  return true;
}

/** Renumbers a comment list that came from a package with these authors, so that each comment keeps its author. */
export function adoptComments(
  archive: PackageArchive,
  listPath: string,
  sourceAuthors: Readonly<Record<string, CommentAuthor>>,
): void {
  const renumbered: { from: CommentRef; to: CommentRef }[] = [];
  const adopted = replaceElements(archive.readText(listPath) ?? "", "p:cm", (comment) => {
    const from = refOf(comment);
    const to = ensureAuthor(archive, sourceAuthors[from.authorId] ?? UNKNOWN_AUTHOR);
    renumbered.push({ from, to });
    return patchAttrs(comment, { ...to });
  });
  const rethreaded = replaceElements(adopted, "p15:parentCm", (parent) =>
    patchAttrs(parent, { ...renumbered.find(({ from }) => sameRef(from, refOf(parent)))?.to }),
  );
  archive.writeText(listPath, rethreaded);
}
