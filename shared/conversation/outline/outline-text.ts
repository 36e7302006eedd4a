/**
 * Parses the outline of a presentation. Each page begins with a line "### P1: 标题" or "P1: 标题". A line "- **标题**：…"
 * below it replaces that title. The text before the first page is about the whole presentation.
 */

interface OutlinePageReference {
  /** The index of the page's heading among the lines. */
  readonly lineIndex: number;
  readonly pageNumber: number;
}

export interface OutlinePage extends OutlinePageReference {
  readonly title: string;
  /** What the page is to say, as Markdown. */
  readonly body: string;
}

const HEADING = /^(#{3,}\s*)?P(\d+)(?:\s*[:：]\s?|\s+|$)(.*)$/;
const TITLE_LINE = /^\s*(?:-\s+)?\*\*标题\*\*\s*[:：]\s?(.*)$/;
const NUMBERED_TITLE = /^\s*P\d+\s*[:：]\s*(\S.*)$/;

interface Heading extends OutlinePageReference {
  readonly isMarked: boolean;
  readonly title: string;
  readonly end: number;
  readonly titleLine: number | undefined;
}

const linesOf = (text: string) => text.split(/\r?\n/);

function headingsOf(lines: readonly string[]): Heading[] {
  const found = lines.flatMap((line, lineIndex) => {
    const [, mark, number, title = ""] = HEADING.exec(line) ?? [];
    return number ? [{ lineIndex, pageNumber: Number(number), isMarked: mark !== undefined, title }] : [];
  });
  // If some pages are marked as headings, other lines such as "P1 前完成" are ordinary text.
  const marked = found.filter(({ isMarked }) => isMarked);
  const headings = marked.length > 0 ? marked : found;
  return headings.map((heading, at) => {
    const end = headings[at + 1]?.lineIndex ?? lines.length;
    const titleLine = lines.findIndex((line, i) => i > heading.lineIndex && i < end && TITLE_LINE.test(line));
    return { ...heading, end, titleLine: titleLine < 0 ? undefined : titleLine };
  });
}

export function outlinePages(text: string): OutlinePage[] {
  const lines = linesOf(text);
  return headingsOf(lines).map(({ lineIndex, pageNumber, title, end, titleLine }) => ({
    lineIndex,
    pageNumber,
    title: titleLine === undefined ? title : (TITLE_LINE.exec(lines[titleLine] ?? "")?.[1] ?? ""),
    body: lines
      .slice(lineIndex + 1, end)
      .filter((_, i) => lineIndex + 1 + i !== titleLine)
      .join("\n")
      .trim(),
  }));
}

/** The text about the whole presentation. Its first heading is the presentation's name. */
export function outlineIntroduction(text: string): { readonly name: string; readonly body: string } {
  const lines = linesOf(text);
  const before = lines.slice(0, headingsOf(lines)[0]?.lineIndex);
  const nameLine = before.findIndex((line) => /^#+\s/.test(line));
  return {
    name: before[nameLine]?.replace(/^#+\s+/, "").trim() ?? "",
    body: before
      .filter((_, i) => i !== nameLine)
      .join("\n")
      .trim(),
  };
}

export function rewriteOutlinePageTitle(text: string, page: OutlinePageReference, title: string): string {
  const lines = linesOf(text);
  const oneLine = title.replace(/[\r\n]+/g, " ");
  const bare = NUMBERED_TITLE.exec(oneLine)?.[1] ?? oneLine;
  const { titleLine } = headingsOf(lines).find(({ lineIndex }) => lineIndex === page.lineIndex) ?? {};
  if (titleLine !== undefined) {
    const line = lines[titleLine] ?? "";
    lines[titleLine] = `${/^\s*-\s+/.test(line) ? "- " : ""}**标题**${line.includes("：") ? "：" : ":"}${bare}`;
  } else {
    const mark = lines[page.lineIndex]?.startsWith("###") ? "### " : "";
    lines[page.lineIndex] = `${mark}P${page.pageNumber}: ${bare}`;
  }
  return lines.join("\n");
}

/**
 * Removes and reorders pages, and numbers them anew. `places` are the former places of the remaining pages, in their
 * new order.
 */
export function arrangeOutlinePages(text: string, places: readonly number[]): string {
  const lines = linesOf(text);
  const headings = headingsOf(lines);
  const pages = places.flatMap((place, at) => {
    const heading = headings[place];
    if (!heading) return [];
    const [first = "", ...below] = lines.slice(heading.lineIndex, heading.end);
    return [first.replace(/P\d+/, `P${at + 1}`), ...below];
  });
  return [...lines.slice(0, headings[0]?.lineIndex), ...pages].join("\n");
}
