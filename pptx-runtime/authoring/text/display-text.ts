/** Replaces a text in the texts and table cells of all pages. */

import { collectNodeInfos, editable } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import type { ElementState } from "../../workspace/index.ts";
import { nodeOp } from "../node-ops.ts";
import { replaceExactText } from "./exact-text.ts";
import type { SourceParagraph } from "./source-runs.ts";

/** The part of a slide state that holds its texts. */
export interface PageElements {
  readonly elements: readonly ElementState[];
}

/** A table in a group, whose cells can't be edited. */
export interface SkippedTable {
  readonly slideIndex: number;
  readonly elementId: string;
}

/**
 * Builds the ops that replace a text. If `slides` is given, only elements that are editable there are changed. Grouped
 * tables with a match are added to `skipped`.
 */
export function buildDisplayTextReplaceOps(
  pages: readonly PageElements[],
  find: string,
  replace: string,
  skipExisting = true,
  slides?: readonly RenderSlide[],
  skipped?: SkippedTable[],
): OpRecord[] {
  const replaced = (source: readonly SourceParagraph[] | undefined) => {
    const result =
      source && replaceExactText(source, find, replace, null, skipExisting, { allowParagraphBreaks: true });
    return result?.occurrences ? [result.paragraphs] : [];
  };
  return pages.flatMap(({ elements }, slideIndex) =>
    reachable(elements, slides?.[slideIndex]).flatMap((element) => {
      const { table, groupId } = element;
      if (!table)
        return replaced(element.paragraphs).map((paragraphs) =>
          nodeOp("setText", slideIndex, element, { slideIndex, paragraphs }),
        );
      const cellOps = table.rows.flatMap((cells, row) =>
        cells.flatMap(({ text }, col) =>
          replaced(text?.paragraphs).map((paragraphs) =>
            nodeOp("setTableCell", slideIndex, element, { slideIndex, row, col, paragraphs }),
          ),
        ),
      );
      if (groupId && cellOps.length > 0) skipped?.push({ slideIndex, elementId: element.id });
      return groupId ? [] : cellOps;
    }),
  );
}

function reachable(elements: readonly ElementState[], slide: RenderSlide | undefined): readonly ElementState[] {
  if (!slide) return elements;
  const ids = new Set(
    collectNodeInfos(slide)
      .filter(editable)
      .map(({ id }) => id),
  );
  return elements.filter(({ id, aliases }) => [id, ...aliases].some((name) => ids.has(name)));
}
