import type { RenderNode, RenderSlide } from "../../../pptx-runtime/contract/index.ts";

interface Entry {
  readonly text: string;
  readonly y: number;
  readonly size: number;
}

function entriesOf(nodes: readonly RenderNode[], top = 0): Entry[] {
  return nodes.flatMap((node) => {
    const y = top + node.box.y;
    if (node.decoration) return [];
    if (node.type === "group") return entriesOf(node.children, y);
    const lines = node.type === "shape" || node.type === "text" ? (node.text?.lines ?? []) : [];
    const words = lines.map(({ runs }) => runs.map((run) => run.text).join("")).join(" ");
    const text = words.replace(/\s+/g, " ").trim();
    return text ? [{ text, y, size: lines[0]?.runs[0]?.fontSizePx ?? 0 }] : [];
  });
}

/** The text in the largest type is the title; the others follow from top to bottom. */
export function slideOutline({ nodes }: RenderSlide): { title: string; lines: string[] } {
  const entries = entriesOf(nodes).sort((a, b) => a.y - b.y);
  const [title] = entries.toSorted((a, b) => b.size - a.size);
  return { title: title?.text ?? "", lines: entries.filter((entry) => entry !== title).map(({ text }) => text) };
}
