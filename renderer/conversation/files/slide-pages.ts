/** Finds presentations that an agent writes as HTML, with a file for each page: `NAME/pages/page-1.html` and so on. */
import type { ChatMessage, ToolEvent } from "../../../shared/conversation/index.ts";
import { folderOf, getOrCreate, groupBy, normalizePath, resolveInProject } from "../../../shared/index.ts";
import { slidePageNumber } from "../../previews/index.ts";

interface SlidePage {
  readonly htmlPath: string;
  readonly pageNumber: number;
  readonly updatedAt: number;
}

export interface PagedDeck {
  readonly pagesDir: string;
  readonly slides: readonly SlidePage[];
}

const WRITING_TOOLS = ["write_file", "edit_file"];
/**
 * Matches the results of the writing tools. The calls aren't used, because they may have been refused, and their input
 * arrives cut off.
 */
const WRITTEN_FILE = /^(?:Wrote|Edited) (.+)\.$/;

const pagesByEvents = new WeakMap<readonly ToolEvent[], readonly SlidePage[]>();

function writtenPage({ type, label, detail = "", timestamp }: ToolEvent): SlidePage | [] {
  const [, htmlPath = ""] =
    (type === "tool_result" && WRITING_TOOLS.includes(label) && WRITTEN_FILE.exec(detail)) || [];
  const pageNumber = slidePageNumber(htmlPath);
  return pageNumber === undefined ? [] : { htmlPath, pageNumber, updatedAt: timestamp };
}

/** The pages that a reply has written, by their absolute paths, in the order of writing. */
export function pagesWrittenIn({ toolEvents }: ChatMessage, projectPath: string | undefined): SlidePage[] {
  if (!toolEvents) return [];
  return getOrCreate(pagesByEvents, toolEvents, () => toolEvents.flatMap(writtenPage)).flatMap((page) => {
    const htmlPath = resolveInProject(page.htmlPath, projectPath);
    return htmlPath ? { ...page, htmlPath } : [];
  });
}

/** The latest version of each page, in the order of the pages. */
function dedupePptStudioSlides(slides: readonly SlidePage[]): SlidePage[] {
  const byAge = slides.toSorted((one, other) => one.updatedAt - other.updatedAt);
  const newest = new Map(byAge.map((slide) => [slide.pageNumber, slide]));
  return [...newest.values()].sort((one, other) => one.pageNumber - other.pageNumber);
}

export function pagedDecksOf(messages: readonly ChatMessage[], projectPath: string | undefined): PagedDeck[] {
  const pages = messages.flatMap((message) => pagesWrittenIn(message, projectPath));
  return [...groupBy(pages, ({ htmlPath }) => normalizePath(folderOf(htmlPath))).values()].map((slides) => ({
    pagesDir: folderOf(slides[0]?.htmlPath ?? ""),
    slides: dedupePptStudioSlides(slides),
  }));
}
