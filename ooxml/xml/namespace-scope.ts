/** Adds the namespace declarations that an element needs when it is moved to another part. */
import { appendAttr, getAttr } from "./attributes.ts";
import { nextTag } from "./tag-scan.ts";

/** The prefixes that every slide declares. */
const SLIDE_PREFIXES = ["a", "p", "r"];
const PREFIXED_NAME = /[<\s]([\w.-]+):[\w.-]+(?=[\s/>=])/g;
/** The attributes for markup compatibility, whose values contain prefixes. */
const PREFIX_LIST = /\s(?:Requires|mc:Ignorable)\s*=\s*["']([^"']*)/g;

/** Adds the declarations of the used prefixes, which are taken from the first tag of `ancestorXml`. */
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
