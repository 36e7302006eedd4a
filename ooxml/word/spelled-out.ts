/**
 * Prepares Word documents for programs that don't generate texts themselves. The numbers of clauses, the results of
 * fields and symbols of special fonts are written into the document. The result matches `wordText`.
 */
import { isExternal, resolveTarget } from "../package/index.ts";
import { escapeXmlText, type XmlElement, xmlTag } from "../xml/index.ts";
import { contentOf, hasWords, olderForm } from "./containers.ts";
import { endAtParagraph, type Field, fieldText, passFieldMark } from "./fields.ts";
import { floatingPlace, floatingShapePlace } from "./floating.ts";
import { isOn, type Look, lookOver, PLAIN, statedLook } from "./look.ts";
import { countNotes } from "./note-marks.ts";
import { ListCounter } from "./numbering.ts";
import type { NoteKind, NoteMarks } from "./story.ts";
import { asShown } from "./symbols.ts";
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

const SAME_AS: Readonly<Record<string, string>> = { "w:ptab": "w:tab", "w:cr": "w:br" };

/** Matches the names of pictures, which aren't needed if the pictures themselves are shown. */
const NAMED = /^\[.*\]$/;

/**
 * Returns the parts of the prepared document by their paths, without its list definitions. Authors are stored as the
 * dates of changes, since programs for layout don't return any other attribute.
 */
export function spelledOut(parts: ReadonlyMap<string, Uint8Array>): Map<string, Uint8Array> {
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

function writeText(file: WordFile, root: XmlElement, notes: Notes): string {
  const lists = new ListCounter(file.numbering, file.styles);
  const isOnEveryPage = root.name === "w:hdr" || root.name === "w:ftr";
  /** The suggested change of the current table row. */
  let rowChange: XmlElement | undefined;
  /** The mark of the current note. */
  let noteMark = "";
  const fields: Field[] = [];
  /** The current references to headers and footers, by their kinds. */
  const headers = new Map<string, string>();
  let paragraphLook: Look = PLAIN;
  /** The bookmarks for floating pictures in the current paragraph. */
  let floating: string[] = [];
  const withoutNames = (text: string) => (NAMED.test(text) ? (isOnEveryPage ? UNKNOWN : "") : text);
  const isShown = () => fields.every(({ state }) => state === "result");
  const declared = { ...usualDeclarations(), ...Object.fromEntries(root.attrs()) };
  return xmlTag(root.name, declared, writeContent(root));

  function writeContent(element: XmlElement): string {
    return Array.from(contentOf(element, olderForm), write).join("");
  }

  function write(element: XmlElement): string {
    if (CHANGES[element.name]) return changed(element, writeContent(element));
    switch (element.name) {
      case "w:tr":
        return writeRow(element);
      case "w:footnote":
      case "w:endnote":
        noteMark = notes.written.get(`${element.name.slice(2)} ${element.attr("w:id")}`) ?? "";
        return around(element.name, element, writeContent(element));
      case "w:p":
        return writeParagraph(element);
      case "w:r":
        return writeRun(element);
      case "w:hyperlink":
        return writeLink(element);
      case "w:fldSimple":
        return writeSimpleField(element);
      case "w:dir":
      case "w:bdo":
        return writeContent(element);
      case "w:pPr":
        return copyOf(element);
      case "w:sectPr":
        return writeSection(element);
      case "w:sdtPr":
      case "w:sdtEndPr":
        return "";
      case "v:rect":
      case "v:roundrect":
      case "v:oval":
        return writeShape(element);
      case "v:shape":
        return element.child("v:textbox") ? writeShape(element) : copied(element);
      case "m:d":
      case "m:bar":
      case "m:groupChr":
        return writeSettledMath(element);
      default:
        return copied(element);
    }
  }

  function copied(element: XmlElement): string {
    return around(element.name, element, escapeXmlText(element.text) + writeContent(element));
  }

  /**
   * Writes a section's references. It uses the headers of the previous one, except for its own. If the first page is
   * different, it may have none.
   */
  function writeSection(section: XmlElement): string {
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
  function writeShape(shape: XmlElement, style = shape.attr("style")): string {
    const isOff = (name: string) => /^(?:f|false|0)$/.test(shape.attr(name) ?? "");
    const color = shapeColor(shape, "strokecolor") ?? "black";
    const outline = { color, weight: shape.attr("strokeweight") ?? "0.75pt" };
    const ground = shapeColor(shape, "fillcolor") ?? "white";
    const fillcolor = isOff("filled") || /^(?:white|#fff(?:fff)?|window)$/i.test(ground) ? "none" : ground;
    const others = shape.children.filter(({ name }) => name !== "v:stroke" && name !== "v:fill");
    const content = (isOff("stroked") ? "" : xmlTag("v:stroke", outline)) + others.map(write).join("");
    return xmlTag(shape.name === "v:oval" ? shape.name : "v:rect", { style, fillcolor }, content);
  }

  /** Undefined for a drawing that belongs to a line, or that has no text. */
  function floatingBox(drawing: XmlElement): string | undefined {
    const shape = drawing.children.find((child) => child.child("v:textbox"));
    const place = shape && floatingShapePlace(shape);
    if (!place) return undefined;
    const size = (shape.attr("style") ?? "").match(/(?<=^|;)\s*(?:width|height):[^;]*/g)?.join(";");
    const box = xmlTag("w:r", {}, xmlTag("w:pict", {}, writeShape(shape, size)));
    return named(FLOATING_MARK + JSON.stringify(place)) + box;
  }

  /** Adds the properties of brackets and bars. They are optional, but some programs require them. */
  function writeSettledMath(element: XmlElement): string {
    const settings = `${element.name}Pr`;
    return around(element.name, element, (element.child(settings) ? "" : xmlTag(settings)) + writeContent(element));
  }

  /** Marks all text of an inserted or deleted row, since the file may only mark the row. */
  function writeRow(row: XmlElement): string {
    const outer = rowChange;
    rowChange = row.child("w:trPr")?.children.find(({ name }) => CHANGES[name]);
    const content = writeContent(row);
    rowChange = outer;
    return around(row.name, row, content);
  }

  function writeParagraph(paragraph: XmlElement): string {
    const properties = paragraph.child("w:pPr");
    const outer = { paragraphLook, floating };
    floating = [];
    paragraphLook = file.styles.paragraphLook(properties);
    const isMarkHidden = statedLook(properties?.child("w:rPr")).isHidden ?? paragraphLook.isHidden;
    const label = isMarkHidden && !hasWords(paragraph) ? undefined : lists.next(properties);
    const content = Array.from(contentOf(paragraph, olderForm), (child) =>
      child === properties ? "" : write(child),
    ).join("");
    endAtParagraph(fields);
    const pictures = floating.join("");
    ({ paragraphLook, floating } = outer);
    const section = properties?.child("w:sectPr");
    const copy = label ? withIndents(file, properties, label) : properties ? copyOf(properties) : "";
    const own = section ? copy.replace(copyOf(section), () => writeSection(section)) : copy;
    const stops = paragraph.children.some(hasTab) ? tabStops(file, properties) : [];
    const tabs = stops.some(({ side }) => side !== "left") ? named(TABS_MARK + JSON.stringify(stops)) : "";
    const words = (label ? writeLabel(label, properties) : "") + content;
    return around("w:p", paragraph, own + tabs + pictures + (rowChange && words ? changed(rowChange, words) : words));
  }

  function writeRun(run: XmlElement): string {
    const properties = run.child("w:rPr");
    const style = file.styles.characterLook(properties?.child("w:rStyle")?.attr("w:val"));
    const look = lookOver(paragraphLook, style, statedLook(properties));
    const content = Array.from(contentOf(run, olderForm), (part) => (part === properties ? "" : writePart(part, look)));
    const references = run.children.filter(({ name }) => REFERENCES[name]);
    const marks = isShown() && !look.isHidden ? references.map(writeReference) : [];
    return around("w:r", run, (properties ? copyOf(properties) : "") + content.join("")) + marks.join("");
  }

  function writeReference(reference: XmlElement): string {
    const kind = REFERENCES[reference.name] ?? "footnote";
    const mark = reference.flag("w:customMarkFollows") ? "" : notes.marks.next(kind);
    notes.written.set(`${kind} ${reference.attr("w:id")}`, mark);
    const raised = xmlTag("w:rPr", {}, xmlTag("w:vertAlign", { "w:val": "superscript" }));
    return (
      (mark && xmlTag("w:r", {}, raised + textXml(mark))) + xmlTag("w:r", {}, styled(COUNTED_STYLE) + copyOf(reference))
    );
  }

  function writePart(part: XmlElement, { font, isHidden }: Look): string {
    if (part.name === "w:fldChar") {
      let result = "";
      passFieldMark(fields, part, isOnEveryPage, (text) => {
        if (isShown()) result = textXml(withoutNames(text));
      });
      return result;
    }
    if (part.name === "w:instrText") {
      const field = fields.at(-1);
      if (field?.state === "code") field.code += part.text;
      return "";
    }
    if (!isShown()) return "";
    switch (part.name) {
      case "w:footnoteReference":
      case "w:endnoteReference":
        return "";
      case "w:footnoteRef":
      case "w:endnoteRef":
        return noteMark && textXml(noteMark);
      case "w:lastRenderedPageBreak":
        notes.marks.pageEnds();
        return write(part);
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
        if (!anchor || !place) return write(part);
        if (!isHidden) floating.push(pictureXml(anchor, FLOATING_MARK + JSON.stringify(place)));
        return "";
      }
      case "w:pict": {
        const box = floatingBox(part);
        if (!box) return write(part);
        if (!isHidden) floating.push(box);
        return "";
      }
      default:
        return SAME_AS[part.name] ? xmlTag(SAME_AS[part.name] ?? "") : write(part);
    }
  }

  /** Moves changes from within a link to around it. */
  function writeLink(link: XmlElement): string {
    return Array.from(contentOf(link, olderForm), (child) => {
      return CHANGES[child.name]
        ? changed(child, writeLinked(link, writeContent(child)))
        : writeLinked(link, write(child));
    }).join("");
  }

  function writeLinked(link: XmlElement, content: string): string {
    return content && around(link.name, link, content);
  }

  function writeSimpleField(element: XmlElement): string {
    const field: Field = { code: element.attr("w:instr") ?? "", state: "result", isLocked: element.flag("w:fldLock") };
    const text = fieldText(field, isOnEveryPage);
    if (text === undefined) return writeContent(element);
    return isShown() ? xmlTag("w:r", {}, textXml(withoutNames(text))) : "";
  }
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
