/**
 * Extends tabs to their tab stops. For example, the page numbers of a table of contents are at the right edge, after a
 * row of dots.
 */
import { TABS_MARK, type TabStop } from "../../../ooxml/word/portable.ts";

/** The library's text for a tab. */
const TAB = "\u2003";
/** The minimum width in pixels, so that the words don't touch. */
const MIN_WIDTH = 2;

interface Row {
  readonly paragraph: HTMLElement;
  readonly stops: readonly TabStop[];
  readonly tabs: readonly HTMLElement[];
}

/**
 * Sets the widths of all tabs. The pages must be in a document, at their full size. Tabs whose stop is further left
 * keep their width.
 */
export function placeTabs(root: HTMLElement): void {
  const rows = Array.from(root.querySelectorAll(`[id^="${TABS_MARK}"]`), (mark): Row | undefined => {
    const paragraph = mark.closest("p");
    const stops: TabStop[] = JSON.parse(mark.id.slice(TABS_MARK.length));
    mark.remove();
    if (!paragraph) return undefined;
    const tabs = [...paragraph.querySelectorAll("span")].filter(
      (span) => !span.children.length && span.textContent === TAB,
    );
    return { paragraph, stops, tabs };
  }).filter((row) => row !== undefined);
  const most = Math.max(0, ...rows.map(({ tabs }) => tabs.length));
  // The first tabs of all paragraphs are measured together and then changed, followed by the second ones. Each
  // measurement recomputes the layout.
  for (let at = 0; at < most; at++) {
    const widths = rows.map((row) => widthOf(row, at));
    for (const [index, { tabs }] of rows.entries()) {
      const [tab, width] = [tabs[at], widths[index]];
      if (!tab || !width) continue;
      Object.assign(tab.style, { display: "inline-block", width: `${width.points}pt`, textIndent: "0" });
      // A box that hides its overflow is aligned with the baseline, together with its dots.
      if (width.hasLeader)
        Object.assign(tab.style, { height: "0.7em", overflow: "hidden", borderBottom: "1px dotted" });
    }
  }
}

function widthOf({ paragraph, stops, tabs }: Row, at: number) {
  const tab = tabs[at];
  if (!tab) return undefined;
  const POINTS = 72 / 96;
  const box = paragraph.getBoundingClientRect();
  const { marginLeft, paddingLeft } = getComputedStyle(paragraph);
  const origin = box.left - Number.parseFloat(marginLeft) + Number.parseFloat(paddingLeft);
  const start = (tab.getBoundingClientRect().left - origin) * POINTS;
  const stop = stops.find((one) => one.at > start + MIN_WIDTH);
  if (!stop) return undefined;
  const behind = document.createRange();
  behind.setStartAfter(tab);
  const next = tabs[at + 1];
  if (next) behind.setEndBefore(next);
  else behind.setEnd(paragraph, paragraph.childNodes.length);
  const words = behind.getBoundingClientRect().width * POINTS;
  const share = { left: 0, center: 0.5, right: 1 }[stop.side];
  const edge = Math.min(stop.at, (box.right - origin) * POINTS);
  return { points: Math.max(MIN_WIDTH, edge - start - words * share - 0.5), hasLeader: stop.hasLeader };
}
