/** Converts paragraphs and tables to text. */
import { clamp } from "../../shared/index.ts";
import type { XmlElement } from "../xml/index.ts";
import { contentOf, hasWords } from "./containers.ts";
import { equationText } from "./equations.ts";
import { hasGround, isOn, statedLook } from "./look.ts";
import { readParagraph } from "./paragraph-text.ts";
import { byName } from "./pieces.ts";
import type { Story } from "./story.ts";

const MAX_ALIGNED_COLUMNS = 256;
/** The maximum number of lines in a cell. With more, the table is only used for the layout. */
const MAX_LINES = 20;
/** The ditto mark, which repeats the text above. */
export const DITTO = "〃";

/** Joins lines with ↵, for example for the cell of a table. */
export function inOneLine(text: string): string {
  return text.trim().replace(/\s*\n\s*/g, " ↵ ");
}

/** `afterEach` returns lines that are added below a paragraph or table, such as notes. */
export function readBlocks(
  story: Story,
  parent: XmlElement | undefined,
  afterEach: (block: XmlElement) => readonly string[] = () => [],
): string[] {
  const lines: string[] = [];
  /** The beginning of a line that continues in the next paragraph, as after a drop cap. */
  let begun = "";
  for (const block of contentOf(parent)) {
    if (block.name === "w:p") {
      const paragraph = readOneParagraph(story, block);
      if (paragraph.goesOn) begun += paragraph.text;
      else {
        if (begun || paragraph.text) lines.push(begun + paragraph.text);
        begun = "";
      }
      lines.push(...paragraph.boxes);
    } else if (block.name === "w:tbl") lines.push(...readTable(story, block));
    else if (block.name === "m:oMathPara" || block.name === "m:oMath") lines.push(equationText(block));
    else if (block.name === "w:altChunk") lines.push("[an embedded web page or document, which can't be read here]");
    lines.push(...afterEach(block));
  }
  return begun ? [...lines, begun] : lines;
}

function readOneParagraph(story: Story, paragraph: XmlElement) {
  const { styles } = story.file;
  const properties = paragraph.child("w:pPr");
  const look = styles.paragraphLook(properties);
  const { text, boxes } = readParagraph(story, paragraph, look);
  const mark = properties?.child("w:rPr");
  const isMarkHidden = statedLook(mark).isHidden ?? look.isHidden ?? false;
  const isDropCap = /^(?:drop|margin)$/.test(properties?.child("w:framePr")?.attr("w:dropCap") ?? "");
  const label = isMarkHidden && !text ? undefined : story.lists.next(properties);
  const before = label ? label.text + (label.gap === "nothing" ? "" : " ") : "";
  const joining = mark?.child("w:del");
  return {
    text: (before + text).trimEnd() + (joining && hasWords(paragraph) ? joinedBy(joining.attr("w:author")) : ""),
    goesOn: isDropCap || isMarkHidden,
    boxes: boxes.flatMap((box) => named("text box", readBlocks({ ...story, isOnPaper: false }, box))),
  };
}

/** Describes the suggestion to join two paragraphs. */
function joinedBy(author: string | undefined): string {
  return ` [deleted paragraph break${author ? `, by ${author}` : ""}]`;
}

/** Formats a named object such as `[text box: …]`. Empty if there is no content. */
export function named(name: string, lines: readonly string[]): string[] {
  return lines.length > 0 ? [`[${name}: ${lines.join("\n")}]`] : [];
}

function readTable(outer: Story, table: XmlElement): string[] {
  const properties = table.child("w:tblPr");
  const isColoured =
    hasGround(properties) || outer.file.styles.isColoured(properties?.child("w:tblStyle")?.attr("w:val"));
  const storyOf = (cell: XmlElement) => ({
    ...outer,
    isOnPaper: outer.isOnPaper && !isColoured && !hasGround(cell.child("w:tcPr")),
  });
  const rows = [...contentOf(table)].filter((row) => row.name === "w:tr" && !isOn(row.at("w:trPr", "w:hidden")));
  /** The columns of the row above that have text or belong to a cell with text. */
  let filled = new Set<number>();
  return rows.flatMap((row) => {
    const properties = row.child("w:trPr");
    const cells = [...contentOf(row)].filter(({ name }) => name === "w:tc");
    const contents = cells.map((cell) => (isContinued(cell) ? [] : readBlocks(storyOf(cell), cell)));
    if (isFrame(rows.length, contents)) return contents.flat();
    const texts = blanks(columnsOf(properties, "w:gridBefore"));
    const filledHere = new Set<number>();
    cells.forEach((cell, at) => {
      const isDitto = isContinued(cell) && filled.has(texts.length);
      const text = isDitto ? DITTO : (cellText(contents[at] ?? []) + changeOf(cell, "cell")).trim();
      if (text) filledHere.add(texts.length);
      // A cell that spans several columns is followed by empty ones, so that values stay below their headings.
      texts.push(text, ...blanks(columnsOf(cell.child("w:tcPr"), "w:gridSpan") - 1));
    });
    filled = filledHere;
    if (!texts.some((text) => text && text !== DITTO)) return [];
    return [`| ${texts.join(" | ")} |${changeOf(row, "row")}`];
  });
}

/** Whether the cell is covered by the one above it. */
function isContinued(cell: XmlElement): boolean {
  const merge = cell.at("w:tcPr", "w:vMerge");
  return merge !== undefined && merge.attr("w:val") !== "restart";
}

/** Whether a table is only used for the layout of a page, as a frame around a text or with whole columns of text. */
function isFrame(rowCount: number, cells: readonly (readonly string[])[]): boolean {
  if (cells.length === 1) return rowCount === 1 || (cells[0]?.length ?? 0) > 1;
  return cells.some((lines) => lines.length > MAX_LINES);
}

/** The text of a cell. Rows of a nested table get brackets, since they could be confused with the outer cells. */
function cellText(lines: readonly string[]): string {
  const texts = lines.map((line) =>
    /^\| .* \|$/.test(line) ? `[${line.slice(2, -2).replaceAll(" | ", "; ")}]` : line,
  );
  return inOneLine(texts.join("\n"));
}

function blanks(count: number): string[] {
  return Array(clamp(count, 0, MAX_ALIGNED_COLUMNS)).fill("");
}

function columnsOf(properties: XmlElement | undefined, name: string): number {
  return properties?.child(name)?.int("w:val") ?? 0;
}

/** Says who proposes to insert or delete a row or cell. */
function changeOf(part: XmlElement, kind: "row" | "cell"): string {
  const [properties, insertion, deletion] =
    kind === "row" ? (["w:trPr", "w:ins", "w:del"] as const) : (["w:tcPr", "w:cellIns", "w:cellDel"] as const);
  const inserted = part.at(properties, insertion);
  const change = inserted ?? part.at(properties, deletion);
  if (!change) return "";
  return ` [${kind} ${byName({ kind: inserted ? "inserted" : "deleted", author: change.attr("w:author") })}]`;
}
