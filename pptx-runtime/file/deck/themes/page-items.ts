/** Finds the shapes and pictures in a page's XML, and what lies on what. */

export interface PageItem {
  readonly xml: string;
  readonly box?: Box;
  /** The fill of a shape, or its reference to the fill of its style. Undefined for transparent shapes. */
  readonly fill?: string;
  readonly hasWords: boolean;
  readonly isPicture: boolean;
}

interface Box {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

/** Matches an element that has no others in it. Diagrams have only shapes. */
const ITEM = /<(p:sp|p:pic|p:graphicFrame|p:cxnSp|dsp:sp)[ >].*?<\/\1>/gs;
/** Matches the properties of a group, which every group has before its elements, the end of a group, or an element. */
const GROUP_OR_ITEM = new RegExp(`<p:grpSpPr(?:\\s[^>]*)?(?:/>|>.*?</p:grpSpPr>)|</p:grpSp>|${ITEM.source}`, "gs");
const CHILD_BOX = /<a:chOff x="(-?\d+)" y="(-?\d+)"\s*\/>\s*<a:chExt cx="(\d+)" cy="(\d+)"/;
const BOX = /<a:off x="(-?\d+)" y="(-?\d+)"\s*\/>\s*<a:ext cx="(\d+)" cy="(\d+)"/;
const WORDS = /<a:t>[^<]*\S[^<]*<\/a:t>/;
const LOOK = /<(\w+:spPr)[ >].*?<\/\1>/s;
const LINES_AND_EFFECTS = /<a:(ln|effectLst)[ >].*?<\/a:\1>/gs;
const FILL = /<a:(noFill|solidFill|gradFill|blipFill|pattFill|grpFill)(?:\s[^>]*)?(?:\/>|>.*?<\/a:\1>)/s;
const STYLE_FILL = /<a:fillRef idx="[1-9]\d*">.*?<\/a:fillRef>/s;
/** Matches the text of a shape, and the text colour of its style. */
export const WORDS_LOOK = /<(\w+:txBody)>.*?<\/\1>|<a:fontRef[ >].*?<\/a:fontRef>/gs;
/** Shapes that cover only a part of their box. */
const THIN = /<a:prstGeom prst="(?:\w*Arrow|\w*[aA]rc|\w*[lL]ine\w*)"/;
/** The minimum share of a plate that its picture covers. */
const COVERED = 0.15;
/** The minimum share of a page that panels cover. */
const PANEL = 0.02;

/** The elements of a page in their order, with their boxes on the page, also if they are in groups. */
export function itemsOf(xml: string): PageItem[] {
  const groups: ((box: Box) => Box)[] = [];
  return Array.from(xml.matchAll(GROUP_OR_ITEM)).flatMap(([part, tag]) => {
    const onPage = groups.at(-1) ?? ((box) => box);
    if (part === "</p:grpSp>") groups.pop();
    else if (!tag) groups.push(fromGroup(part, onPage));
    if (!tag) return [];
    const item = itemOf(part, tag === "p:pic");
    return item.box ? { ...item, box: onPage(item.box) } : item;
  });
}

/** Computes boxes on the page from those in a group, which may have been resized. */
function fromGroup(properties: string, onPage: (box: Box) => Box): (box: Box) => Box {
  const [own, inner] = [boxIn(properties, BOX), boxIn(properties, CHILD_BOX)];
  if (!own?.w || !own.h || !inner?.w || !inner.h) return onPage;
  const [across, down] = [own.w / inner.w, own.h / inner.h];
  return ({ x, y, w, h }) =>
    onPage({ x: own.x + across * (x - inner.x), y: own.y + down * (y - inner.y), w: across * w, h: down * h });
}

function boxIn(xml: string, pattern: RegExp): Box | undefined {
  const [, x, y, w, h] = pattern.exec(xml)?.map(Number) ?? [];
  return x === undefined || y === undefined || w === undefined || h === undefined ? undefined : { x, y, w, h };
}

/** Rewrites the elements, and what is between them. */
export function rewriteItems(
  xml: string,
  rewriteItem: (item: string, at: number) => string,
  rewriteRest: (rest: string) => string,
): string {
  let [end, rewritten, count] = [0, "", 0];
  for (const match of xml.matchAll(ITEM)) {
    rewritten += rewriteRest(xml.slice(end, match.index)) + rewriteItem(match[0], count++);
    end = match.index + match[0].length;
  }
  return rewritten + rewriteRest(xml.slice(end));
}

function itemOf(xml: string, isPicture: boolean): PageItem {
  const box = boxIn(xml, BOX);
  const look = (LOOK.exec(xml)?.[0] ?? "").replace(LINES_AND_EFFECTS, "");
  const [own, kind] = FILL.exec(look) ?? [];
  const fill = own ? (kind === "noFill" || kind === "grpFill" ? undefined : own) : STYLE_FILL.exec(xml)?.[0];
  return {
    xml,
    ...(box && { box }),
    ...(fill && !isPicture && { fill }),
    hasWords: WORDS.test(xml),
    isPicture,
  };
}

/** The place of the topmost filled shape or picture below an element. */
export function itemBelow(items: readonly PageItem[], at: number): number {
  return items.findLastIndex(
    (item, below) => below < at && (item.isPicture || (item.fill && !THIN.test(item.xml))) && carries(item, items[at]),
  );
}

/** Whether a shape has words or other content on it. */
export function hasContent(items: readonly PageItem[], at: number): boolean {
  const item = items[at];
  return (
    Boolean(item?.hasWords) || items.some((other, above) => above > at && isContent(other) && carries(item, other))
  );
}

/**
 * Whether a shape without content is a part of the page's design, such as a column beside the text, and no mark on it that
 * has to stand out.
 */
export function isPanel(item: PageItem | undefined, page: { readonly cx: number; readonly cy: number }): boolean {
  return areaOf(item?.box) >= PANEL * page.cx * page.cy;
}

/** Whether a shape is only the background of a picture, such as a logo, which could not be seen on another colour. */
export function isPlate(items: readonly PageItem[], at: number): boolean {
  const item = items[at];
  if (!item?.fill || item.hasWords) return false;
  const above = items.filter((other, index) => index > at && isContent(other) && carries(item, other));
  const isLarge = ({ box }: PageItem) => areaOf(box) >= COVERED * areaOf(item.box) && areaOf(box) <= areaOf(item.box);
  return above.length > 0 && above.every((other) => other.isPicture && isLarge(other));
}

function isContent({ hasWords, isPicture, xml }: PageItem): boolean {
  return hasWords || isPicture || xml.startsWith("<p:graphicFrame");
}

function carries({ box: below }: Pick<PageItem, "box"> = {}, { box }: Pick<PageItem, "box"> = {}): boolean {
  if (!below || !box) return false;
  const [x, y] = [box.x + box.w / 2 - below.x, box.y + box.h / 2 - below.y];
  return x >= 0 && y >= 0 && x <= below.w && y <= below.h;
}

function areaOf({ w, h }: Pick<Box, "w" | "h"> = { w: 0, h: 0 }): number {
  return w * h;
}
