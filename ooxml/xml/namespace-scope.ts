/** An element that is moved keeps the meaning of its prefixes only if it takes their declarations along. */
import { appendAttr, getAttr } from "./attributes.ts";
import { nextTag } from "./tag-scan.ts";

/** Every slide declares these. */
const SLIDE_PREFIXES = ["a", "p", "r"];
const PREFIXED_NAME = /[<\s]([\w.-]+):[\w.-]+(?=[\s/>=])/g;
/** Markup compatibility names prefixes in attribute values too. */
const PREFIX_LIST = /\s(?:Requires|mc:Ignorable)\s*=\s*["']([^"']*)/g;

/** The element, declaring itself those of its prefixes that it had from the first tag of `ancestorXml`. */
export function withInheritedNamespaces(element: string, ancestorXml: string): string {
  const ancestor = nextTag(ancestorXml, 0);
  if (!ancestor) return element;
  const used = new Set([
    ...Array.from(element.matchAll(PREFIXED_NAME), ([, prefix = ""]) => prefix),
    ...[...element.matchAll(PREFIX_LIST)].flatMap(([, prefixes = ""]) => prefixes.split(/\s+/)),
  ]);
  let result = element;
  for (const prefix of used) {
    const declaration = `xmlns:${prefix}`;
    const uri = SLIDE_PREFIXES.includes(prefix) ? undefined : getAttr(ancestorXml, declaration, ancestor.start);
    if (uri && getAttr(result, declaration) === undefined) result = appendAttr(result, declaration, uri);
  }
  return result;
}
