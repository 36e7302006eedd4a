/**
 * Reads and writes speaker notes as plain text, with a line for each paragraph. They are only in the package and not in
 * the model.
 */

import {
  attrOfFirst,
  decodeCharRefs,
  type ElementSpan,
  escapeXmlText,
  findElement,
  findElements,
  getAttr,
  innerXml,
  insertChildBefore,
  intOr,
  ownChildXml,
  removeChildren,
  replaceElements,
  replaceSpan,
  sliceSpan,
} from "../../../../ooxml/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { relatedParts } from "../part-relations.ts";
import { createNotesSlide, NOTES_BODY_ID, notesBodyXml } from "./notes-parts.ts";

const EMPTY_PARAGRAPH = '<a:p><a:endParaRPr lang="zh-CN"/></a:p>';

function notesPathForSlide(archive: PackageArchive, slidePath: string): string | undefined {
  return relatedParts(archive, slidePath, "notesSlide")[0]?.path;
}

function findBodySp(xml: string): ElementSpan | undefined {
  return findElements(xml, "p:sp").find((shape) => attrOfFirst(sliceSpan(xml, shape), "p:ph", "type") === "body");
}

/** A slide's notes without empty paragraphs at the end; empty if it has none. */
export function getSlideNotes(archive: PackageArchive, slidePath: string): string {
  const path = notesPathForSlide(archive, slidePath);
  return (path && archive.derive(path, notesText)) ?? "";
}

function notesText(xml: string): string {
  const body = findBodySp(xml);
  if (!body) return "";
  const shape = sliceSpan(xml, body);
  const lines = findElements(shape, "a:p").map((paragraph) => paragraphText(sliceSpan(shape, paragraph)));
  return lines.slice(0, lines.findLastIndex(Boolean) + 1).join("\n");
}

/** The formatted notes without their links, which another notes slide can't resolve. Undefined if there is no text. */
export function notesTxBody(archive: PackageArchive, slidePath: string): string | undefined {
  const xml = getSlideNotes(archive, slidePath) && archive.readText(notesPathForSlide(archive, slidePath) ?? "");
  const body = xml ? findBodySp(xml) : undefined;
  const txBody = xml && body && ownChildXml(sliceSpan(xml, body), ["p:txBody"]);
  return txBody ? replaceElements(txBody, "a:hlinkClick", () => "") : undefined;
}

/**
 * The text of a paragraph. A line break becomes a new line as well, since the words beside it would be joined
 * otherwise.
 */
function paragraphText(paragraph: string): string {
  const lines = replaceElements(paragraph, "a:br", () => "<a:t>\n</a:t>");
  return findElements(lines, "a:t")
    .map((text) => decodeCharRefs(innerXml(lines, text)))
    .join("");
}

/** Sets the notes. Returns false if there is no such slide, or its notes slide is missing or has no shape tree. */
export function setSlideNotes({ deck, archive }: OpenedPptx, slideIndex: number, text: string): boolean {
  const slide = deck.slides[slideIndex];
  if (!slide) return false;
  const txBody = buildNotesTxBody(text);
  const path = notesPathForSlide(archive, slide.path);
  if (!path) {
    createNotesSlide(archive, slide.path, txBody);
    return true;
  }
  const written = withNotesBody(archive.readText(path) ?? "", txBody);
  if (written) archive.writeText(path, written);
  return written !== undefined;
}

function buildNotesTxBody(text: string): string {
  const lines = text.split("\n");
  const paragraphs = lines.some(Boolean) ? lines.map(paragraphXml).join("") : EMPTY_PARAGRAPH;
  return `<p:txBody><a:bodyPr/><a:lstStyle/>${paragraphs}</p:txBody>`;
}

function paragraphXml(line: string): string {
  return line
    ? `<a:p><a:r><a:rPr lang="zh-CN" dirty="0"/><a:t>${escapeXmlText(line)}</a:t></a:r></a:p>`
    : EMPTY_PARAGRAPH;
}

function withNotesBody(xml: string, txBody: string): string | undefined {
  const body = findBodySp(xml);
  if (body) return replaceSpan(xml, body, withLastChild(removeChildren(sliceSpan(xml, body), ["p:txBody"]), txBody));
  const tree = findElement(xml, "p:spTree");
  return tree && replaceSpan(xml, tree, withLastChild(sliceSpan(xml, tree), notesBodyXml(freeBodyId(xml), txBody)));
}

/** Adds a child to an element. Extensions always have to be the last child. */
function withLastChild(element: string, child: string): string {
  return insertChildBefore(element, ["p:extLst"], child);
}

function freeBodyId(xml: string): number {
  const taken = findElements(xml, "p:cNvPr").map(({ start }) => intOr(getAttr(xml, "id", start), 0));
  return taken.includes(NOTES_BODY_ID) ? Math.max(...taken) + 1 : NOTES_BODY_ID;
}
