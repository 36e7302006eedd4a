/**
 * Reads attributes. Invalid values count as missing, so that a single wrong attribute doesn't make a workbook
 * unreadable.
 */
import type { XmlElement } from "../../../ooxml/index.ts";

export function finite(text: string | undefined): number | undefined {
  const number = text?.trim() ? Number(text) : Number.NaN;
  return Number.isFinite(number) ? number : undefined;
}

export function atLeast(min: number, number: number | undefined): number | undefined {
  return number !== undefined && number >= min && number <= Number.MAX_SAFE_INTEGER ? number : undefined;
}

export function positive(number: number | undefined): number | undefined {
  return atLeast(Number.MIN_VALUE, number);
}

/** The `val` attribute of a child element. */
export function valOf(parent: XmlElement | undefined, name: string): string | undefined {
  return parent?.child(name)?.attr("val");
}

/** The value of a child such as `<b/>`. By default, it is true. */
export function isOn(parent: XmlElement | undefined, name: string): boolean {
  const child = parent?.child(name);
  return child !== undefined && child.flag("val") !== false;
}

/**
 * The children of a list element. For alternative content, this is the first choice, so that the indexes are correct.
 */
export function itemsOf(parent: XmlElement | undefined, list: string): XmlElement[] {
  return childrenOf(parent?.child(list)).filter(({ name }) => name !== "extLst");
}

export function childrenOf(parent: XmlElement | undefined): readonly XmlElement[] {
  return (parent?.children ?? []).flatMap((child) =>
    child.name === "AlternateContent" ? (child.children[0]?.children ?? []) : [child],
  );
}

/** The elements with this name in an element's extensions. */
export function extensionsOf(parent: XmlElement | undefined, name: string): XmlElement[] {
  return parent?.child("extLst")?.children.flatMap((extension) => extension.all(name)) ?? [];
}

/** Decodes characters that XML doesn't allow, such as `_x000D_`. */
export function unescaped(text: string): string {
  return text.includes("_x")
    ? text.replace(/_x([0-9A-Fa-f]{4})_/g, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)))
    : text;
}

export function textAttr(element: XmlElement | undefined, name: string): string | undefined {
  const text = element?.attr(name);
  return text && unescaped(text);
}

export function unlessNone<Item>(items: Item[]): Item[] | undefined {
  return items.length > 0 ? items : undefined;
}
