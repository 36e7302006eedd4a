/** Forward scans over raw XML text that find spans without building a tree. They never fail. */

export interface Span {
  readonly start: number;
  /** Exclusive. */
  readonly end: number;
}

export interface NamedSpan extends Span {
  readonly name: string;
}

export interface Tag extends NamedSpan {
  readonly kind: "open" | "close" | "empty";
}

/** A comment, CDATA section or processing instruction; one that never ends takes the rest of the text. */
const NO_TAG = /<!--[\s\S]*?(?:-->|$)|<!\[CDATA\[[\s\S]*?(?:\]\]>|$)|<\?[\s\S]*?(?:\?>|$)/;
/** A tag, whose quoted values may hold ">", or as much of a broken one as there is. The count bounds the stack. */
const TAG = /<(\/?)\s*([A-Za-z_][\w:.-]*)[^<>"']*(?:(?:"[^"]*"|'[^']*')[^<>"']*){0,4096}(>?)/;
/** The pattern always matches once it has begun to. So invalid text isn't searched repeatedly. */
const MARKUP = new RegExp(`${NO_TAG.source}|${TAG.source}`, "g");

/** The first tag that begins at or after `from`. What only looks like a tag, in a comment for one, is passed over. */
export function nextTag(xml: string, from: number): Tag | undefined {
  MARKUP.lastIndex = from;
  for (let match = MARKUP.exec(xml); match; match = MARKUP.exec(xml)) {
    const name = match[2];
    if (name === undefined || !match[3]) continue;
    const end = MARKUP.lastIndex;
    return { name, start: match.index, end, kind: match[1] ? "close" : xml[end - 2] === "/" ? "empty" : "open" };
  }
  return undefined;
}

/** The direct children of the element whose content runs from `from` to `to`. */
export function topLevelChildren(xml: string, from: number, to: number): NamedSpan[] {
  const children: NamedSpan[] = [];
  let depth = 0;
  let opening: Tag | undefined;
  for (let tag = nextTag(xml, from); tag && tag.start < to && depth >= 0; tag = nextTag(xml, tag.end)) {
    if (depth === 0) opening = tag;
    if (tag.kind === "open") depth++;
    else if (tag.kind === "close") depth--;
    if (depth === 0 && opening) children.push({ name: opening.name, start: opening.start, end: tag.end });
  }
  return children;
}
