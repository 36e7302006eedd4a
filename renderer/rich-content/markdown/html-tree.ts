/** Helpers for reading an HTML tree. */
import type { Element, ElementContent } from "hast";

export function textOf(node: ElementContent | undefined): string {
  if (node?.type === "text") return node.value;
  return node?.type === "element" ? node.children.map(textOf).join("") : "";
}

export function elementsIn(nodes: readonly ElementContent[]): Element[] {
  return nodes.filter((node) => node.type === "element");
}

export function classesOf(element: Element | undefined): string[] {
  return [element?.properties.className].flat().map(String);
}

export function codeLanguageOf(pre: Element | undefined): string | undefined {
  const code = pre?.children.find((child) => child.type === "element");
  const name = classesOf(code).find((one) => one.startsWith("language-"));
  return name?.slice("language-".length);
}
