import type { RenderNode, RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { isOneOf } from "../../../shared/index.ts";
import { isShape, writtenText } from "../editor/index.ts";

const TITLES = ["title", "ctrTitle"] as const;
/**
 * The share of a slide's height in which its heading is looked for, if it has no title placeholder. The largest figures
 * stand further down.
 */
const HEADING_ZONE = 0.3;

interface Entry {
  readonly text: string;
  readonly y: number;
  readonly size: number;
  readonly isTitle: boolean;
}

function entriesOf(nodes: readonly RenderNode[], top = 0): Entry[] {
  return nodes.flatMap((node) => {
    const y = top + node.box.y;
    if (node.decoration) return [];
    if (node.type === "group") return entriesOf(node.children, y);
    const text = writtenText(node).replace(/\s+/g, " ");
    if (!isShape(node) || !text) return [];
    const size = Math.max(...(node.text?.lines ?? []).flatMap(({ runs }) => runs.map((run) => run.fontSizePx)));
    return [{ text, y, size, isTitle: isOneOf(node.placeholder, TITLES) }];
  });
}

/**
 * The texts of a slide. The title is its title placeholder or else the largest text at its top, and the others follow
 * from top to bottom.
 */
export function slideOutline({ nodes, heightPx }: RenderSlide): { title: string; lines: string[] } {
  const entries = entriesOf(nodes).sort((a, b) => a.y - b.y);
  const bySize = entries.toSorted((a, b) => b.size - a.size);
  const title =
    entries.find((entry) => entry.isTitle) ?? bySize.find(({ y }) => y < heightPx * HEADING_ZONE) ?? bySize[0];
  return { title: title?.text ?? "", lines: entries.filter((entry) => entry !== title).map(({ text }) => text) };
}
