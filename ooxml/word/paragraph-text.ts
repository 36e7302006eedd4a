/** Converts a paragraph to text, with everything within its lines. */
import { asShown } from "../symbols/portable.ts";
import type { XmlElement } from "../xml/index.ts";
import { contentOf } from "./containers.ts";
import { readDrawing } from "./drawings.ts";
import { equationText, separatedFraction } from "./equations.ts";
import { endAtParagraph, type Field, fieldText, passFieldMark } from "./fields.ts";
import { combinedLook, hasGround, type Look, statedLook } from "./look.ts";
import { type Change, type Piece, textOf } from "./pieces.ts";
import type { NoteKind, Story } from "./story.ts";

/** The elements of tracked changes. */
const KINDS: Readonly<Record<string, Change["kind"]>> = {
  "w:ins": "inserted",
  "w:del": "deleted",
  "w:moveTo": "moved here",
  "w:moveFrom": "moved away",
};

/** Replacements for characters that can't be part of the text or could not be searched. */
const CHARACTERS: Readonly<Record<string, string>> = {
  "w:tab": "\t",
  "w:ptab": "\t",
  "w:br": "\n",
  "w:cr": "\n",
  "w:noBreakHyphen": "-",
};

/** The maximum length of a quoted text. For longer ones, comments are written without the quotation. */
const MAX_QUOTE_LENGTH = 60;

interface ReadParagraph {
  readonly text: string;
  /** The text boxes that are anchored in the paragraph. */
  readonly boxes: readonly XmlElement[];
}

export function readParagraph(story: Story, paragraph: XmlElement, paragraphLook: Look): ReadParagraph {
  const { file } = story;
  const pieces: Piece[] = [];
  const boxes: XmlElement[] = [];
  /**
   * The names of floating pictures. They are added at the end, since they could be anchored within a word or a number.
   */
  const floating: string[] = [];
  const commented = new Map<string, number>();
  let change: Change | undefined;
  /** The number of pieces up to the last equation. */
  let equationEnd = 0;
  readContent(paragraph);
  endAtParagraph(story.fields);
  const isOnPaper = story.isOnPaper && !file.styles.paragraphLayers(paragraph.child("w:pPr")).some(hasGround);
  const seen = isOnPaper ? withoutWhite(pieces, file.hasBackground) : pieces;
  return { text: withoutControls(textOf(seen)).trim() + floating.join(""), boxes };

  function write(text: string, look?: Look, isEquation = false): void {
    if (!text || look?.isHidden || story.fields.some(({ state }) => state !== "result")) return;
    const isBeside = isEquation || pieces.length === equationEnd;
    pieces.push({ text: isBeside ? separatedFraction(pieces.at(-1)?.text ?? "", text) : text, look, change });
    if (isEquation) equationEnd = pieces.length;
  }

  function readContent(element: XmlElement): void {
    for (const child of contentOf(element)) {
      const kind = KINDS[child.name];
      if (kind) {
        const outer = change;
        change = { kind, author: child.attr("w:author"), earlier: outer };
        readContent(child);
        change = outer;
      } else if (child.name === "w:r") readRun(child);
      else if (child.name === "w:hyperlink" || child.name === "w:dir" || child.name === "w:bdo") readContent(child);
      else if (child.name === "w:fldSimple") readSimpleField(child);
      else if (child.name === "m:oMath" || child.name === "m:oMathPara") write(equationText(child), undefined, true);
      else if (child.name === "w:commentRangeStart") commented.set(child.attr("w:id") ?? "", pieces.length);
      else if (child.name === "w:subDoc") write("[another document, which is only linked here]");
      // Some programs write text without runs.
      else readRunPart(child, child, paragraphLook);
    }
  }

  function readRun(run: XmlElement): void {
    const properties = run.child("w:rPr");
    const style = file.styles.characterLook(properties?.child("w:rStyle")?.attr("w:val"));
    const look = combinedLook(paragraphLook, style, statedLook(properties));
    for (const child of contentOf(run)) readRunPart(child, run, look);
  }

  function readRunPart(part: XmlElement, run: XmlElement, look: Look): void {
    switch (part.name) {
      case "w:t":
      case "w:delText": {
        const text = asShown(part.text.replace(/\u00ad/g, ""), look.font);
        write(look.isCapital ? text.toUpperCase() : text, look);
        break;
      }
      case "w:sym": {
        const code = Number.parseInt(part.attr("w:char") ?? "", 16);
        if (code > 0) write(asShown(String.fromCharCode(code), part.attr("w:font")), look);
        break;
      }
      case "w:fldChar":
        passFieldMark(story.fields, part, story.isOnEveryPage, (text) => write(text, look, true));
        break;
      case "w:instrText": {
        const field = story.fields.at(-1);
        if (field?.state === "code") field.code += part.text;
        break;
      }
      case "w:footnoteReference":
        readNote("footnote", part, run);
        break;
      case "w:endnoteReference":
        readNote("endnote", part, run);
        break;
      case "w:commentReference":
        readComment(part.attr("w:id") ?? "");
        break;
      case "w:ruby":
        readContent(part.child("w:rubyBase") ?? part);
        write(`(${textIn(part.child("w:rt"))})`, look);
        break;
      case "w:drawing":
      case "w:pict":
      case "w:object": {
        if (look.isHidden) break;
        const drawn = readDrawing(file, story.path, part);
        if (drawn.isFloating) floating.push(...drawn.names);
        else write(drawn.names.join(""));
        boxes.push(...drawn.boxes);
        break;
      }
      case "w:lastRenderedPageBreak":
        story.notes?.pageEnds();
        break;
      default:
        write(CHARACTERS[part.name] ?? "", look);
    }
  }

  function readSimpleField(element: XmlElement): void {
    const field: Field = { code: element.attr("w:instr") ?? "", state: "result", isLocked: element.flag("w:fldLock") };
    const text = fieldText(field, story.isOnEveryPage);
    if (text === undefined) readContent(element);
    else write(text);
  }

  function readNote(kind: NoteKind, reference: XmlElement, run: XmlElement): void {
    const isOwnMark = reference.flag("w:customMarkFollows");
    const mark = isOwnMark ? textIn(run) : story.notes?.next(kind);
    if (!mark) return;
    if (!isOwnMark) write(`[^${mark}]`);
    story.notes?.waiting[kind].push({ id: reference.attr("w:id") ?? "", mark });
  }

  function readComment(id: string): void {
    const comment = story.comments.get(id);
    if (!comment) return;
    const words = wordsSince(commented.get(id));
    const quote = words && words.length <= MAX_QUOTE_LENGTH ? ` on “${words}”` : "";
    write(`[${comment.head}${quote}: ${comment.words}]`);
  }

  /**
   * The text without the marks of changes and without suggested deletions. If everything is to be deleted, the deleted
   * text is returned.
   */
  function wordsSince(start = pieces.length): string {
    const passed = pieces.slice(start).filter(({ text }) => !text.startsWith("[comment"));
    const staying = passed.filter(({ change }) => !/^(?:deleted|moved away)$/.test(change?.kind ?? ""));
    return textOf((staying.length > 0 ? staying : passed).map(({ change: _, ...piece }) => piece)).trim();
  }
}

function textIn(element: XmlElement | undefined): string {
  return [...contentOf(element)].map((child) => (child.name === "w:t" ? child.text : textIn(child))).join("");
}

function withoutControls(text: string): string {
  return text.replace(/\r\n?/g, "\n").replace(/[^\t\n -\uFFFF]/g, "");
}

/**
 * Leaves out white text, which nobody sees on white paper. A paragraph that is white as a whole can stand on a background,
 * such as the title of a report on its picture.
 */
function withoutWhite(pieces: readonly Piece[], hasBackground: boolean): readonly Piece[] {
  const others = pieces.filter(({ look }) => !look?.isWhite);
  return !hasBackground || others.some(({ text, look }) => look && text.trim()) ? others : pieces;
}
