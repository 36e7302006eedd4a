/**
 * Finds and renames the references to relationships in a part's XML: `r:id`, `r:embed`, `r:link`, `r:dm` of a diagram,
 * …
 */
import { getAttr, nextTag, replaceElements, sliceSpan } from "../../../ooxml/index.ts";

/** Matches all attributes one after another, so that a value is never taken for another attribute. */
const ATTRIBUTE = /(\s)([\w:.-]+)(\s*=\s*)(["'])([\s\S]*?)\4/g;

/** The elements that consist only of a reference, and are removed together with its target. */
const POINTER_TAGS = ["a:hlinkClick", "a:hlinkHover", "a:hlinkMouseOver", "p:tags", "p:custData", "p:sld", "p:sldId"];

/**
 * Renames all references at once, so that none is renamed twice. Texts that only look like references aren't changed.
 */
export function renameRelationshipRefs(xml: string, rename: (id: string) => string): string {
  let result = "";
  let done = 0;
  for (let tag = nextTag(xml, 0); tag; tag = nextTag(xml, tag.end)) {
    const renamed = sliceSpan(xml, tag).replace(
      ATTRIBUTE,
      (attribute, space, name: string, equals, quote, id: string) =>
        name.startsWith("r:") && id ? space + name + equals + quote + rename(id) + quote : attribute,
    );
    result += xml.slice(done, tag.start) + renamed;
    done = tag.end;
  }
  return result + xml.slice(done);
}

/** The relationship ids in some XML without duplicates, in the order of their first use. */
export function relationshipRefs(xml: string): string[] {
  const ids = new Set<string>();
  renameRelationshipRefs(xml, (id) => {
    ids.add(id);
    return id;
  });
  return [...ids];
}

/** Removes the links and list entries whose relationship was removed. */
export function withoutPointers(xml: string, isGone: (id: string) => boolean): string {
  const unlessGone = (pointer: string) => {
    const id = getAttr(pointer, "r:id");
    return id && isGone(id) ? "" : pointer;
  };
  return POINTER_TAGS.reduce((rest, name) => replaceElements(rest, name, unlessGone), xml);
}
