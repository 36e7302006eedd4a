/**
 * Prepares Word documents for programs that don't generate texts themselves. The numbers of clauses, the results of
 * fields and symbols of special fonts are written into the document. The result matches `wordText`.
 */
import { isExternal, resolveTarget } from "../package/index.ts";
import { asShown } from "../symbols/portable.ts";
import { escapeXmlText, type XmlElement, xmlTag } from "../xml/index.ts";
import { contentOf, hasWords, olderForm } from "./containers.ts";
import { endAtParagraph, type Field, fieldText, passFieldMark } from "./fields.ts";
import { floatingPlace, floatingShapePlace } from "./floating.ts";
import { combinedLook, isOn, type Look, PLAIN, statedLook } from "./look.ts";
import { countNotes } from "./note-marks.ts";
import { ListCounter } from "./numbering.ts";
import type { NoteKind, NoteMarks } from "./story.ts";
import { hasTab, tabStops } from "./tab-stops.ts";
import { usualDeclarations } from "./usual-prefixes.ts";
import { openWordFile, type WordFile } from "./word-file.ts";
import { around, CHANGES, changed, copyOf, named, styled, textXml } from "./written-elements.ts";
import { withIndents, writeLabel } from "./written-labels.ts";

/** The character style of references to notes, whose marks were written before them. */
export const COUNTED_STYLE = "counted-note";

/**
 * The prefix of a bookmark before a floating picture, followed by a `Floating` as JSON. The picture becomes an inline
 * one at the beginning of its paragraph.
 */
export const FLOATING_MARK = "floating ";

/** The prefix of a bookmark at the beginning of a paragraph with tabs, followed by the tab stops as JSON. */
export const TABS_MARK = "tabs ";

const TEXTS = ["/header", "/footer", "/footnotes", "/endnotes"];

const REFERENCES: Readonly<Record<string, NoteKind>> = {
  "w:footnoteReference": "footnote",
  "w:endnoteReference": "endnote",
};

const REFERENCES_TO_HEADERS = ["w:headerReference", "w:footerReference"];

/** Replaces page numbers, which are only known when the whole document has been laid out. */
const UNKNOWN = "…";

const SIMPLER_FORMS: Readonly<Record<string, string>> = { "w:ptab": "w:tab", "w:cr": "w:br" };

/**
 * Matches the text that represents a picture or the number of pages. It isn't needed, since readers see the picture
 * itself.
 */
const REPRESENTED = /^\[.*\]$/;

/**
 * Returns the parts of the prepared document by their paths, without its list definitions. Authors are stored as the
 * dates of changes, since programs for layout don't return any other attribute.
 */
export function preparedParts(parts: ReadonlyMap<string, Uint8Array>): Map<string, Uint8Array> {
  const file = openWordFile(parts);
  const notes: Notes = { marks: countNotes(file), written: new Map() };
  const written = new Map(parts);
  const related = [...file.parts.readRels(file.main).values()]
    .filter((relation) => !isExternal(relation) && TEXTS.some((end) => relation.type.endsWith(end)))
    .map(({ target }) => resolveTarget(file.main, target));
  for (const path of [file.main, ...related]) {
    const root = file.xml(path)?.children[0];
    if (root) written.set(path, new TextEncoder().encode(writeText(file, root, notes)));
  }
  const lists = file.parts.relatedPath(file.main, "/numbering");
  if (lists) written.delete(lists);
  return written;
}

interface Notes {
  readonly marks: NoteMarks;
  /** The marks of notes by their kinds and ids. */
  readonly written: Map<string, string>;
}

/** A text of the document that is being written, and what applies at the present place in it. */
interface Writing {
  readonly file: WordFile;
  readonly notes: Notes;
  readonly lists: ListCounter;
  readonly isOnEveryPage: boolean;
  /** The open fields, the outermost first. */
  readonly fields: Field[];
  /** The references to headers and footers that the latest section has, by their kinds. */
  readonly headers: Map<string, string>;
  /** The mark of the current note. */
  readonly noteMark: string;
  /** The suggested change of the current table row. */
  readonly rowChange: XmlElement | undefined;
  readonly paragraphLook: Look;
  /** The floating pictures in the current paragraph, with their bookmarks. */
  readonly floating: string[];
}

function writeText(file: WordFile, root: XmlElement, notes: Notes): string {
  const writing: Writing = {
    file,
    notes,
    lists: new ListCounter(file.numbering, file.styles),
    isOnEveryPage: root.name === "w:hdr" || root.name === "w:ftr",
    fields: [],
    headers: new Map(),
    noteMark: "",
    rowChange: undefined,
    paragraphLook: PLAIN,
    floating: [],
  };
  const declared = { ...usualDeclarations(), ...Object.fromEntries(root.attrs()) };
  return xmlTag(root.name, declared, writeContent(writing, root));
}

function writeContent(writing: Writing, element: XmlElement): string {
  return Array.from(contentOf(element, olderForm), (child) => write(writing, child)).join("");
}

function write(writing: Writing, element: XmlElement): string {
  if (CHANGES[element.name]) return changed(element, writeContent(writing, element));
  switch (element.name) {
    case "w:tr":
      return writeRow(writing, element);
    case "w:footnote":
    case "w:endnote": {
      const noteMark = writing.notes.written.get(`${element.name.slice(2)} ${element.attr("w:id")}`) ?? "";
      return around(element.name, element, writeContent({ ...writing, noteMark }, element));
    }
    case "w:p":
      return writeParagraph(writing, element);
    case "w:r":
      return writeRun(writing, element);
    case "w:hyperlink":
      return writeLink(writing, element);
    case "w:fldSimple":
      return writeSimpleField(writing, element);
    case "w:dir":
    case "w:bdo":
      return writeContent(writing, element);
    case "w:pPr":
      return copyOf(element);
    case "w:sectPr":
      return writeSection(writing, element);
    case "w:sdtPr":
    case "w:sdtEndPr":
      return "";
    case "v:rect":
    case "v:roundrect":
    case "v:oval":
      return writeShape(writing, element);
    case "v:shape":
      return element.child("v:textbox") ? writeShape(writing, element) : writeOther(writing, element);
    case "m:d":
    case "m:bar":
    case "m:groupChr":
      return writeMathProperties(writing, element);
    default:
      return writeOther(writing, element);
  }
}

function writeOther(writing: Writing, element: XmlElement): string {
  return around(element.name, element, escapeXmlText(element.text) + writeContent(writing, element));
}

/**
 * Writes a section's references. It uses the headers of the previous one, except for its own. If the first page is
 * different, it may have none.
 */
function writeSection({ headers }: Writing, section: XmlElement): string {
  const isReference = ({ name }: XmlElement) => REFERENCES_TO_HEADERS.includes(name);
  for (const reference of section.children.filter(isReference))
    headers.set(`${reference.name} ${reference.attr("w:type") ?? "default"}`, copyOf(reference));
  for (const name of isOn(section.child("w:titlePg")) ? REFERENCES_TO_HEADERS : []) {
    const first = `${name} first`;
    if (!headers.has(first)) headers.set(first, xmlTag(name, { "w:type": "first", "r:id": "" }));
  }
  const others = section.children.filter((child) => !isReference(child));
  return around(section.name, section, [...headers.values(), ...others.map(copyOf)].join(""));
}

/**
 * Converts shapes to the simplest elements, which are the only ones that all programs support. White shapes get no
 * background, so that they never hide text.
 */
function writeShape(writing: Writing, shape: XmlElement, style = shape.attr("style")): string {
  const isOff = (name: string) => /^(?:f|false|0)$/.test(shape.attr(name) ?? "");
  const color = shapeColor(shape, "strokecolor") ?? "black";
  const outline = { color, weight: shape.attr("strokeweight") ?? "0.75pt" };
  const ground = shapeColor(shape, "fillcolor") ?? "white";
  const fillcolor = isOff("filled") || /^(?:white|#fff(?:fff)?|window)$/i.test(ground) ? "none" : ground;
  const others = shape.children.filter(({ name }) => name !== "v:stroke" && name !== "v:fill");
  const content = others.map((child) => write(writing, child)).join("");
  return xmlTag(
    shape.name === "v:oval" ? shape.name : "v:rect",
    { style, fillcolor },
    (isOff("stroked") ? "" : xmlTag("v:stroke", outline)) + content,
  );
}

/** A text box that isn't part of a line. Undefined for other drawings. */
function floatingBox(writing: Writing, drawing: XmlElement): string | undefined {
  const shape = drawing.children.find((child) => child.child("v:textbox"));
  const place = shape && floatingShapePlace(shape);
  if (!place) return undefined;
  const size = (shape.attr("style") ?? "").match(/(?<=^|;)\s*(?:width|height):[^;]*/g)?.join(";");
  const box = xmlTag("w:r", {}, xmlTag("w:pict", {}, writeShape(writing, shape, size)));
  return named(FLOATING_MARK + JSON.stringify(place)) + box;
}

/** Adds the properties of brackets and bars. They are optional, but some programs require them. */
function writeMathProperties(writing: Writing, element: XmlElement): string {
  const settings = `${element.name}Pr`;
  const added = element.child(settings) ? "" : xmlTag(settings);
  return around(element.name, element, added + writeContent(writing, element));
}

/** Marks all text of an inserted or deleted row, since the file may only mark the row. */
function writeRow(writing: Writing, row: XmlElement): string {
  const rowChange = row.child("w:trPr")?.children.find(({ name }) => CHANGES[name]);
  return around(row.name, row, writeContent({ ...writing, rowChange }, row));
}

function writeParagraph(outer: Writing, paragraph: XmlElement): string {
  const { file, lists, fields, rowChange } = outer;
  const properties = paragraph.child("w:pPr");
  const paragraphLook = file.styles.paragraphLook(properties);
  const writing: Writing = { ...outer, paragraphLook, floating: [] };
  const isMarkHidden = statedLook(properties?.child("w:rPr")).isHidden ?? paragraphLook.isHidden;
  const label = isMarkHidden && !hasWords(paragraph) ? undefined : lists.next(properties);
  const content = Array.from(contentOf(paragraph, olderForm), (child) =>
    child === properties ? "" : write(writing, child),
  ).join("");
  endAtParagraph(fields);
  const section = properties?.child("w:sectPr");
  const copy = label ? withIndents(file, properties, label) : properties ? copyOf(properties) : "";
  const own = section ? copy.replace(copyOf(section), () => writeSection(writing, section)) : copy;
  const stops = paragraph.children.some(hasTab) ? tabStops(file, properties) : [];
  const tabs = stops.some(({ side }) => side !== "left") ? named(TABS_MARK + JSON.stringify(stops)) : "";
  const words = (label ? writeLabel(label, properties) : "") + content;
  return around(
    "w:p",
    paragraph,
    own + tabs + writing.floating.join("") + (rowChange && words ? changed(rowChange, words) : words),
  );
}

function writeRun(writing: Writing, run: XmlElement): string {
  const properties = run.child("w:rPr");
  const style = writing.file.styles.characterLook(properties?.child("w:rStyle")?.attr("w:val"));
  const look = combinedLook(writing.paragraphLook, style, statedLook(properties));
  const content = Array.from(contentOf(run, olderForm), (part) =>
    part === properties ? "" : writePart(writing, part, look),
  );
  const references = run.children.filter(({ name }) => REFERENCES[name]);
  const marks =
    isShown(writing) && !look.isHidden ? references.map((reference) => writeReference(writing, reference)) : [];
  return around("w:r", run, (properties ? copyOf(properties) : "") + content.join("")) + marks.join("");
}

function writeReference({ notes }: Writing, reference: XmlElement): string {
  const kind = REFERENCES[reference.name] ?? "footnote";
  const mark = reference.flag("w:customMarkFollows") ? "" : notes.marks.next(kind);
  notes.written.set(`${kind} ${reference.attr("w:id")}`, mark);
  const raised = xmlTag("w:rPr", {}, xmlTag("w:vertAlign", { "w:val": "superscript" }));
  return (
    (mark && xmlTag("w:r", {}, raised + textXml(mark))) + xmlTag("w:r", {}, styled(COUNTED_STYLE) + copyOf(reference))
  );
}

/** Whether text at this place is shown, and isn't the code or the replaced result of a field. */
function isShown({ fields }: Writing): boolean {
  return fields.every(({ state }) => state === "result");
}

function writePart(writing: Writing, part: XmlElement, { font, isHidden }: Look): string {
  const { notes, fields, noteMark, floating, isOnEveryPage } = writing;
  if (part.name === "w:fldChar") {
    let result = "";
    passFieldMark(fields, part, isOnEveryPage, (text) => {
      if (isShown(writing)) result = generatedXml(writing, text);
    });
    return result;
  }
  if (part.name === "w:instrText") {
    const field = fields.at(-1);
    if (field?.state === "code") field.code += part.text;
    return "";
  }
  if (!isShown(writing)) return "";
  switch (part.name) {
    case "w:footnoteReference":
    case "w:endnoteReference":
      return "";
    case "w:footnoteRef":
    case "w:endnoteRef":
      return noteMark && textXml(noteMark);
    case "w:lastRenderedPageBreak":
      notes.marks.pageEnds();
      return write(writing, part);
    case "w:t":
    case "w:delText":
      return around(part.name, part, escapeXmlText(asShown(part.text, font)));
    case "w:sym": {
      const code = Number.parseInt(part.attr("w:char") ?? "", 16);
      return code > 0 ? textXml(asShown(String.fromCharCode(code), part.attr("w:font"))) : "";
    }
    case "w:ruby":
      return textXml(`${wordsOf(part.child("w:rubyBase"))}(${wordsOf(part.child("w:rt"))})`);
    case "w:drawing": {
      const anchor = part.child("wp:anchor");
      const place = anchor?.at("a:graphic", "a:graphicData", "pic:pic") && floatingPlace(anchor);
      if (!anchor || !place) return write(writing, part);
      if (!isHidden) floating.push(pictureXml(anchor, FLOATING_MARK + JSON.stringify(place)));
      return "";
    }
    case "w:pict": {
      const box = floatingBox(writing, part);
      if (!box) return write(writing, part);
      if (!isHidden) floating.push(box);
      return "";
    }
    default:
      return SIMPLER_FORMS[part.name] ? xmlTag(SIMPLER_FORMS[part.name] ?? "") : write(writing, part);
  }
}

/** Moves changes from within a link to around it. */
function writeLink(writing: Writing, link: XmlElement): string {
  const linked = (content: string) => content && around(link.name, link, content);
  return Array.from(contentOf(link, olderForm), (child) =>
    CHANGES[child.name] ? changed(child, linked(writeContent(writing, child))) : linked(write(writing, child)),
  ).join("");
}

function writeSimpleField(writing: Writing, element: XmlElement): string {
  const field: Field = { code: element.attr("w:instr") ?? "", state: "result", isLocked: element.flag("w:fldLock") };
  const text = fieldText(field, writing.isOnEveryPage);
  if (text === undefined) return writeContent(writing, element);
  return isShown(writing) ? xmlTag("w:r", {}, generatedXml(writing, text)) : "";
}

/** Writes the text of a field. */
function generatedXml({ isOnEveryPage }: Writing, text: string): string {
  return textXml(REPRESENTED.test(text) ? (isOnEveryPage ? UNKNOWN : "") : text);
}

function pictureXml(anchor: XmlElement, bookmark: string): string {
  const drawn = anchor.children.filter(({ name }) => name === "wp:extent" || name === "a:graphic");
  const picture = xmlTag("w:drawing", {}, xmlTag("wp:inline", {}, drawn.map(copyOf).join("")));
  return named(bookmark) + xmlTag("w:r", {}, picture);
}

/** Reads a colour without the index that follows those of the theme, as in `white [3201]`. */
function shapeColor(shape: XmlElement, name: string): string | undefined {
  return shape.attr(name)?.replace(/\s*\[.*$/, "");
}

function wordsOf(element: XmlElement | undefined): string {
  return [...contentOf(element)].map((child) => (child.name === "w:t" ? child.text : wordsOf(child))).join("");
}
