/** Converts a message to a Word file. */
import { AlignmentType, Document, type ILevelsOptions, LevelFormat, Packer } from "docx";
import type { Root } from "hast";
import { WordWriter } from "./word-blocks.ts";
import {
  AUTO,
  BULLETS,
  FONT,
  HEADING_SIZES,
  INDENT,
  MAX_LIST_LEVEL,
  numberedFrom,
  PAGE,
  TEXT_SPACING,
} from "./word-look.ts";

function listLevels(level: (index: number) => Partial<ILevelsOptions>): ILevelsOptions[] {
  return Array.from({ length: MAX_LIST_LEVEL + 1 }, (_, index) => ({
    level: index,
    alignment: AlignmentType.LEFT,
    style: { paragraph: { indent: { left: INDENT * (index + 1), hanging: INDENT } } },
    ...level(index),
  }));
}

function wordDocument(tree: Root, title: string): Document {
  const writer = new WordWriter();
  const nodes = tree.children.filter((node) => node.type === "element" || node.type === "text");
  const children = writer.blocks(nodes, { run: {}, paragraph: {}, depth: 0 });
  const headings = HEADING_SIZES.map((size, index) => [
    `heading${index + 1}`,
    {
      run: { font: FONT, size, bold: true, color: "1F2329" },
      paragraph: { spacing: { ...AUTO, line: 340, before: 280, after: 120 }, keepNext: true },
    },
  ]);
  return new Document({
    title,
    styles: {
      default: {
        document: { run: { font: FONT, size: 22, color: "1F2329" }, paragraph: { spacing: TEXT_SPACING } },
        ...Object.fromEntries(headings),
      },
    },
    numbering: {
      config: [
        {
          reference: BULLETS,
          levels: listLevels((index) => ({ format: LevelFormat.BULLET, text: index % 2 === 0 ? "•" : "◦" })),
        },
        ...[...writer.starts].map((start) => ({
          reference: numberedFrom(start),
          levels: listLevels((index) => ({ format: LevelFormat.DECIMAL, text: `%${index + 1}.`, start })),
        })),
      ],
    },
    sections: [
      {
        properties: {
          page: {
            size: { width: PAGE.width, height: PAGE.height },
            margin: { top: PAGE.margin, bottom: PAGE.margin, left: PAGE.margin, right: PAGE.margin },
          },
        },
        children,
      },
    ],
  });
}

/** Returns the file as base64. */
export function buildWordFile(tree: Root, title: string): Promise<string> {
  return Packer.toBase64String(wordDocument(tree, title));
}
