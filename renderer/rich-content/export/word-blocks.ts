/** Converts the blocks of a message to those of a Word file. */
import {
  AlignmentType,
  ExternalHyperlink,
  type FileChild,
  HeadingLevel,
  ImageRun,
  type IParagraphOptions,
  type IRunOptions,
  LineRuleType,
  Paragraph,
  type ParagraphChild,
  Table,
  TableCell,
  TableRow,
  TextRun,
  WidthType,
} from "docx";
import type { Element, ElementContent } from "hast";
import { clamp, sumOf } from "../../../shared/index.ts";
import { isWebAddress } from "../addresses.ts";
import { classesOf, codeLanguageOf, elementsIn, textOf } from "../markdown/html-tree.ts";
import { PAPER_COLORS } from "./paper-colors.ts";
import { wordFormula } from "./word-formula.ts";
import {
  AUTO,
  BOX,
  BULLETS,
  CODE_FONT,
  FORMULA_FONT,
  INDENT,
  LINE,
  LIST_SPACING,
  MAX_LIST_LEVEL,
  numberedFrom,
  QUOTE,
  SHADE,
  TEXT_WIDTH,
} from "./word-look.ts";

const HEADINGS = [
  HeadingLevel.HEADING_1,
  HeadingLevel.HEADING_2,
  HeadingLevel.HEADING_3,
  HeadingLevel.HEADING_4,
  HeadingLevel.HEADING_5,
  HeadingLevel.HEADING_6,
];
const ALIGNMENTS = new Map<unknown, IParagraphOptions["alignment"]>([
  ["center", AlignmentType.CENTER],
  ["right", AlignmentType.RIGHT],
]);

/** Properties of paragraphs that depend on the surrounding blocks. */
interface Surroundings {
  readonly run: IRunOptions;
  readonly paragraph: Partial<IParagraphOptions>;
  /** The nesting level of lists. */
  readonly depth: number;
}

type Numbering = NonNullable<IParagraphOptions["numbering"]>;

export class WordWriter {
  /** The first numbers of all ordered lists. Each needs a definition of its own. */
  readonly starts = new Set<number>();
  #lists = 0;

  blocks(nodes: readonly ElementContent[], around: Surroundings): FileChild[] {
    const children: FileChild[] = [];
    let words: ElementContent[] = [];
    const endWords = () => {
      if (words.some((node) => node.type === "element" || textOf(node).trim()))
        children.push(this.#paragraph(words, around));
      words = [];
    };
    for (const node of nodes) {
      const block = node.type === "element" ? this.#block(node, around) : undefined;
      if (!block) words.push(node);
      else {
        endWords();
        children.push(...block);
      }
    }
    endWords();
    return children;
  }

  /** Undefined for an inline element. */
  #block(node: Element, around: Surroundings): FileChild[] | undefined {
    const heading = /^h([1-6])$/.exec(node.tagName)?.[1];
    if (heading) {
      const level = HEADINGS[Number(heading) - 1];
      return [this.#paragraph(node.children, { ...around, paragraph: { ...around.paragraph, heading: level } })];
    }
    switch (node.tagName) {
      case "p":
        return [this.#paragraph(node.children, around)];
      case "ul":
      case "ol":
        return this.#list(node, around);
      case "pre":
        return codeLanguageOf(node) === "math"
          ? [this.#formula(textOf(node), around)]
          : [this.#code(textOf(node), around), gap()];
      case "blockquote":
        return this.blocks(node.children, {
          ...around,
          run: { ...around.run, color: QUOTE.color },
          paragraph: { ...around.paragraph, border: QUOTE.border, indent: { left: INDENT * (around.depth + 1) } },
        });
      case "hr":
        return [new Paragraph({ border: { bottom: LINE } })];
      case "table":
        return [this.#table(node, around), gap()];
      case "section":
      case "div":
        return this.blocks(node.children, around);
      default:
        return undefined;
    }
  }

  #paragraph(nodes: readonly ElementContent[], { run, paragraph }: Surroundings): Paragraph {
    const [only] = nodes;
    const isFormula = nodes.length === 1 && only?.type === "element" && classesOf(only).includes("math-display");
    const alignment = isFormula ? AlignmentType.CENTER : undefined;
    return new Paragraph({ ...(alignment && { alignment }), ...paragraph, children: this.#runs(nodes, run) });
  }

  #formula(tex: string, { run, paragraph }: Surroundings): Paragraph {
    return new Paragraph({ ...paragraph, alignment: AlignmentType.CENTER, children: [formulaRun(tex, true, run)] });
  }

  #code(source: string, { run, paragraph }: Surroundings): Paragraph {
    const lines = source.replace(/\n$/, "").split("\n");
    const style = { ...run, font: CODE_FONT, size: 19 };
    const children = lines.map((line, index) => textRun(line, { ...style, ...(index > 0 && { break: 1 }) }));
    return new Paragraph({
      ...paragraph,
      shading: SHADE,
      border: BOX,
      spacing: { ...AUTO, line: 288, after: 0 },
      children,
    });
  }

  #list(list: Element, around: Surroundings): FileChild[] {
    const level = Math.min(around.depth, MAX_LIST_LEVEL);
    const instance = ++this.#lists;
    const start = Number(list.properties.start ?? 1);
    if (list.tagName === "ol") this.starts.add(start);
    const reference = list.tagName === "ol" ? numberedFrom(start) : BULLETS;
    return elementsIn(list.children).flatMap((item) => {
      const isTask = classesOf(item).includes("task-list-item");
      return this.#item(item, around, isTask ? undefined : { reference, level, instance });
    });
  }

  /** Only the first paragraph of an item gets a number. */
  #item(item: Element, around: Surroundings, numbering: Numbering | undefined): FileChild[] {
    const nodes = item.children.filter((node) => node.type === "element" || textOf(node) !== "\n");
    const isBlock = (node: ElementContent) =>
      node.type === "element" && /^(p|ul|ol|pre|blockquote|table)$/.test(node.tagName);
    const firstBlock = nodes.findIndex(isBlock);
    const opening = firstBlock === 0 ? nodes.slice(0, 1) : firstBlock < 0 ? nodes : nodes.slice(0, firstBlock);
    const depth = around.depth + 1;
    const indent = { left: INDENT * depth };
    const inner = { ...around, depth, paragraph: { ...around.paragraph, indent, spacing: LIST_SPACING } };
    const [first] = opening;
    const isList = first?.type === "element" && /^[uo]l$/.test(first.tagName);
    const { indent: _, ...paragraph } = inner.paragraph;
    const head = numbering ? { ...inner, paragraph: { ...paragraph, numbering } } : inner;
    if (!first || isList) return [new Paragraph(head.paragraph), ...this.blocks(nodes, inner)];
    return [...this.blocks(opening, head), ...this.blocks(nodes.slice(opening.length), inner)];
  }

  #table(table: Element, around: Surroundings): Table {
    const rows = elementsIn(table.children).flatMap((part) =>
      part.tagName === "tr" ? part : elementsIn(part.children),
    );
    const widths = columnWidths(rows.map((row) => elementsIn(row.children).map((cell) => displayLength(textOf(cell)))));
    return new Table({
      width: { size: TEXT_WIDTH, type: WidthType.DXA },
      columnWidths: widths,
      rows: rows.map((row) => {
        const cells = elementsIn(row.children);
        const isHead = cells.some(({ tagName }) => tagName === "th");
        return new TableRow({
          tableHeader: isHead,
          cantSplit: true,
          children: cells.map((cell, index) => this.#cell(cell, isHead, widths, index, around)),
        });
      }),
    });
  }

  #cell(cell: Element, isHead: boolean, widths: readonly number[], index: number, { run }: Surroundings): TableCell {
    const { size, margin } = cellLook(widths.length);
    const alignment = ALIGNMENTS.get(cell.properties.align);
    const spacing = { ...AUTO, before: 40, after: 40, line: 288 };
    const style = { ...run, size, ...(isHead && { bold: true }) };
    return new TableCell({
      width: { size: widths[index] ?? 0, type: WidthType.DXA },
      borders: BOX,
      margins: { left: margin, right: margin },
      ...(isHead && { shading: SHADE }),
      children: [
        new Paragraph({ spacing, ...(alignment && { alignment }), children: this.#runs(cell.children, style) }),
      ],
    });
  }

  #runs(nodes: readonly ElementContent[], run: IRunOptions): ParagraphChild[] {
    return nodes.flatMap((node) => {
      // A line break in a text node is only formatting of the HTML. Visible ones are elements.
      if (node.type === "text") return node.value === "\n" ? [] : textRun(node.value.replace(/\n/g, " "), run);
      return node.type === "element" ? this.#inline(node, run) : [];
    });
  }

  #inline(node: Element, run: IRunOptions): ParagraphChild | ParagraphChild[] {
    const within = (style: IRunOptions) => this.#runs(node.children, { ...run, ...style });
    switch (node.tagName) {
      case "strong":
        return within({ bold: true });
      case "em":
        // Chinese text has no italics.
        return within({ italics: !/\p{Script=Han}/u.test(textOf(node)) });
      case "del":
        return within({ strike: true });
      case "sup":
        return within({ superScript: true });
      case "br":
        return new TextRun({ break: 1 });
      case "code":
        return classesOf(node).includes("language-math")
          ? formulaRun(textOf(node), classesOf(node).includes("math-display"), run)
          : textRun(textOf(node), { ...run, font: CODE_FONT, shading: SHADE });
      case "img":
        return pictureRun(node);
      case "a": {
        if (node.properties.dataFootnoteBackref !== undefined) return [];
        const address = String(node.properties.href);
        if (!isWebAddress(address) && !address.startsWith("mailto:")) return within({});
        return new ExternalHyperlink({ link: address, children: within({ color: PAPER_COLORS.link }) });
      }
      default:
        return within({});
    }
  }
}

/** Word joins adjacent tables, and also adjacent boxes. */
const gap = () => new Paragraph({ spacing: { after: 0, line: 160, lineRule: LineRuleType.EXACT } });

/** Removes control characters, with which Word would report the file as damaged. */
function textRun(text: string, run: IRunOptions): TextRun {
  return new TextRun({ ...run, text: text.replace(/(?!\t)\p{Cc}|\p{Cs}|[\uFFFE\uFFFF]/gu, "") });
}

/** Formulas that Word doesn't support are written as text. */
function formulaRun(tex: string, isDisplay: boolean, run: IRunOptions): ParagraphChild {
  return wordFormula(tex.trim(), isDisplay) ?? textRun(tex.trim(), { ...run, font: FORMULA_FONT });
}

function pictureRun({ properties }: Element): ImageRun {
  const name = String(properties.alt ?? "");
  return new ImageRun({
    type: "png",
    data: Uint8Array.from(atob(String(properties.src).split(",")[1] ?? ""), (char) => char.charCodeAt(0)),
    transformation: { width: Number(properties.width), height: Number(properties.height) },
    altText: { name, description: name, title: name },
  });
}

function displayLength(text: string): number {
  return sumOf(Array.from(text, (letter) => (letter < "\u2000" ? 1 : 2)));
}

/** Tables with many columns get smaller text, since numbers can't be read if they are wrapped. */
function cellLook(columns: number): { size: number; margin: number } {
  if (columns < 8) return { size: 20, margin: 110 };
  return columns < 12 ? { size: 16, margin: 70 } : { size: 13, margin: 40 };
}

/**
 * Computes the widths from the contents. No column becomes so narrow that all of its words are broken, or so wide that
 * this happens to the others.
 */
function columnWidths(lengths: readonly (readonly number[])[]): number[] {
  const count = Math.max(...lengths.map((row) => row.length));
  const wanted = Array.from({ length: count }, (_, column) =>
    clamp(Math.max(...lengths.map((row) => row[column] ?? 0)), 8, 48),
  );
  const total = sumOf(wanted);
  return wanted.map((length) => Math.floor((TEXT_WIDTH * length) / total));
}
