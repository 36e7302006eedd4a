/** Describes elements to people, and finds them again after the document has changed. */
import { lineText, type RenderNode, type RenderSlide, type TextLayout } from "../../../pptx-runtime/render/portable.ts";
import { allNodes, isShape } from "./nodes.ts";

export interface ElementReference {
  readonly targets: readonly string[];
  /** The slide on which the reference was made. */
  readonly slideIndex: number;
}

export type ResolvedReference<Item> =
  | { readonly ok: true; readonly item: Item; readonly slideIndex: number; readonly nodes: readonly RenderNode[] }
  | { readonly ok: false; readonly item: Item; readonly reason: "deleted" | "ambiguous" | "nested" };

function plainText(text: TextLayout | undefined): string {
  const lines = text?.lines.map(lineText) ?? [];
  return lines.join(" ").trim();
}

export function elementTextSummary(node: RenderNode): string {
  if (isShape(node)) return plainText(node.text);
  return (node.type === "table" && node.cells.map((cell) => plainText(cell.text)).find(Boolean)) || "";
}

/**
 * Finds the elements of a reference. A slide matches if it has any one of them. Shapes of the master never do, since
 * they may have the same ids as a slide's.
 */
export function resolveElementReference<Item extends ElementReference>(
  slides: readonly RenderSlide[],
  item: Item,
): ResolvedReference<Item> {
  const search = (idsOf: (node: RenderNode) => readonly (string | undefined)[]) =>
    slides.flatMap((slide, slideIndex) => {
      const own = allNodes(slide.nodes.filter((node) => !node.decoration));
      const nodes = own.filter((node) => idsOf(node).some((id) => id && item.targets.includes(id)));
      return nodes.length > 0 ? [{ slide, slideIndex, nodes }] : [];
    });
  const bySource = search((node) => [node.sourceId]);
  const matches = bySource.length > 0 ? bySource : search((node) => [node.durableId, ...(node.durableAliases ?? [])]);
  const match = matches.length === 1 ? matches[0] : matches.find(({ slideIndex }) => slideIndex === item.slideIndex);
  if (!match) return { ok: false, item, reason: matches.length === 0 ? "deleted" : "ambiguous" };
  const { slide, slideIndex, nodes } = match;
  if (nodes.some((node) => !slide.nodes.includes(node))) return { ok: false, item, reason: "nested" };
  return { ok: true, item, slideIndex, nodes };
}
