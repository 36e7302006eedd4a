/** Reads the structure of a tagged PDF, and finds the letters that belong to each part of it. */
import type { PDFPageProxy } from "pdfjs-dist";
import type { StructTreeContent, StructTreeNode } from "pdfjs-dist/types/src/display/api.js";
import { getOrCreate, sumOf } from "../../../shared/index.ts";
import type { Letter } from "./letters.ts";

type Part = StructTreeNode | StructTreeContent;

/**
 * The maximum number of parts on a page. Each page has all rows of its tables, also those on other pages, so reading
 * the structure of a very long table on all of them would take minutes.
 */
const MAX_PARTS = 20_000;
const EMPTY: StructTreeNode = { role: "Root", children: [] };

export class Structure {
  #isLarge = false;

  /** The structure of a page. Empty if there is none, if it is damaged, or if it was too large on a page before. */
  async on(page: PDFPageProxy): Promise<StructTreeNode> {
    const tree = this.#isLarge ? EMPTY : ((await page.getStructTree().catch(() => undefined)) ?? EMPTY);
    this.#isLarge ||= countOf(tree) > MAX_PARTS;
    return tree;
  }
}

function countOf(part: Part): number {
  return "children" in part ? sumOf(part.children.map(countOf)) + 1 : 1;
}

/** The parts directly below a part, without its texts. */
export function nodesIn({ children }: StructTreeNode): StructTreeNode[] {
  return children.flatMap((child) => ("children" in child ? [child] : []));
}

/** Returns the visible letters of a part, without those of inner parts that have one of the roles in `apart`. */
export type TextsIn = (part: Part, apart?: RegExp) => readonly Letter[];

export function taggedTextsOn(letters: readonly Letter[]): TextsIn {
  const byPart = new Map<number | undefined, Letter[]>();
  for (const letter of letters) if (!letter.isCovered) getOrCreate(byPart, letter.part, () => []).push(letter);
  const textsIn: TextsIn = (part, apart) => {
    if (!("children" in part)) return byPart.get(Number(/_mc(\d+)$/.exec(part.id)?.[1])) ?? [];
    return apart?.test(part.role) ? [] : part.children.flatMap((child) => textsIn(child, apart));
  };
  return textsIn;
}
