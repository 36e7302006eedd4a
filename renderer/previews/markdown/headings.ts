import type { ElementContent, Root } from "hast";

export interface Heading {
  readonly id: string;
  readonly level: number;
  readonly text: string;
}

function textOf(node: ElementContent): string {
  if (node.type === "text") return node.value;
  return node.type === "element" ? node.children.map(textOf).join("") : "";
}

/** Gives each heading an id for links. A prefix keeps these ids apart from those of the page. */
export function nameHeadings(tree: Root): Heading[] {
  const seen = new Map<string, number>();
  return tree.children.flatMap((node) => {
    if (node.type !== "element" || !/^h[1-6]$/.test(node.tagName)) return [];
    const text = textOf(node).trim();
    const slug = text
      .toLowerCase()
      .replace(/[^\p{L}\p{N} _-]/gu, "")
      .replaceAll(" ", "-");
    const count = seen.get(slug) ?? 0;
    seen.set(slug, count + 1);
    const id = `user-content-${slug}${count > 0 ? `-${count}` : ""}`;
    node.properties.id = id;
    return text ? { id, level: Number(node.tagName[1]), text } : [];
  });
}
