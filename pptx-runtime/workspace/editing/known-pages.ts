/**
 * Remembers the pages that an agent knows the deck to have, and their order, so that it can be told what a person has
 * changed about them.
 */
import { isFooterType, isShapeElement, type SlideModel, slideDurableId, TITLE_TYPES } from "../../file/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import { textsOf } from "../reading/texts.ts";
import type { Access } from "../session/records.ts";
import { requireAccess, type Workspace } from "../session/workspace.ts";
import { textsKnownAt } from "./page-texts.ts";

export interface KnownPage {
  readonly id: string;
  readonly title: string;
}

const LISTED = 12;
const MAX_TITLE_LENGTH = 40;
const titles = new WeakMap<SlideModel, string>();

/** The title of a slide, or its first words where no placeholder is a title. */
function titleOf(slide: SlideModel): string {
  const known = titles.get(slide);
  if (known !== undefined) return known;
  const placeholderOf = (element: SlideModel["elements"][number]) =>
    (isShapeElement(element) && element.placeholder) || "";
  const titled = slide.elements.filter((element) => TITLE_TYPES.has(placeholderOf(element)));
  const own = slide.elements.filter((element) => !isFooterType(placeholderOf(element)));
  const texts = [...titled, ...own]
    .flatMap(textsOf)
    .map(({ body }) => (body?.paragraphs ?? []).flatMap(({ runs }) => runs.map(({ text }) => text)).join(""));
  const title = texts.find((text) => text.trim()) ?? "";
  titles.set(slide, title);
  return title;
}

export function pagesOf({ opened }: DocumentState): KnownPage[] {
  return opened.deck.slides.map((slide) => ({ id: slideDurableId(slide), title: titleOf(slide) }));
}

/**
 * The pages whose position among the others has changed. When two pages change places, it is the one that moved
 * further.
 */
function movedPages(before: readonly KnownPage[], after: readonly KnownPage[]): Set<string> {
  const among = (pages: readonly KnownPage[]) => {
    const ids = new Set(pages.map(({ id }) => id));
    return ({ id }: KnownPage) => ids.has(id);
  };
  let [was, is] = [before.filter(among(after)), after.filter(among(before))].map((pages) => pages.map(({ id }) => id));
  const moved = new Set<string>();
  for (;;) {
    const at = (was ?? []).findIndex((id, index) => id !== is?.[index]);
    const [left, came] = [was?.[at], is?.[at]];
    if (left === undefined || came === undefined) return moved;
    const id = was?.[at + 1] === came ? left : came;
    moved.add(id);
    [was, is] = [was, is].map((ids) => ids?.filter((one) => one !== id));
  }
}

/** Updates an agent's list of pages after its own edits, of which it needn't be told. */
export function followOwnPages(access: Access, before: DocumentState, after: DocumentState): void {
  if (!access.knownPages) return;
  const [was, is] = [pagesOf(before), pagesOf(after)];
  const moved = movedPages(was, is);
  const left = new Map(is.map((page) => [page.id, page]));
  const earlier = new Set(was.map(({ id }) => id));
  const known = access.knownPages
    .filter(({ id }) => !moved.has(id) && (left.has(id) || !earlier.has(id)))
    .map((page) => left.get(page.id) ?? page);
  for (const [index, page] of is.entries()) {
    if (earlier.has(page.id) && !moved.has(page.id)) continue;
    const behind = is.slice(0, index).findLast(({ id }) => known.some((one) => one.id === id));
    let at = behind ? known.findIndex(({ id }) => id === behind.id) + 1 : 0;
    // Pages that the person has removed keep their numbers in the list until the agent is told.
    while (at < known.length && !left.has(known[at]?.id ?? "")) at++;
    known.splice(at, 0, page);
  }
  access.knownPages = known;
}

/**
 * The ids of pages that an agent has made and that have come back, by an undo and a redo, say. Their words are the
 * agent's, except for those that the person has changed. A different page that only has the same id shares no words
 * with it.
 */
function pagesBroughtBack({ document, knownTexts }: Access, added: readonly KnownPage[]): Set<string> {
  const texts = textsKnownAt(document.state);
  const back = added.filter(({ id }) => {
    const made = document.agentsPages.get(id);
    const isBack = [...(made ?? [])].some(([at, text]) => text.trim() && texts.get(id)?.get(at) === text);
    if (made && isBack) knownTexts?.set(id, made);
    return isBack;
  });
  return new Set(back.map(({ id }) => id));
}

/** Tells an agent which pages the person has added, removed and moved. From then on, the agent knows of these changes. */
export function describeChangedPages(workspace: Workspace, accessToken: string): string | undefined {
  const access = requireAccess(workspace, accessToken);
  const { knownPages } = access;
  if (!knownPages) return undefined;
  const pages = pagesOf(access.document.state);
  access.knownPages = pages;
  const numbered = ({ title }: KnownPage, index: number) =>
    `page ${index + 1}${title ? ` ${JSON.stringify(title.slice(0, MAX_TITLE_LENGTH))}` : " (no text)"}`;
  const notIn = (others: readonly KnownPage[]) => {
    const ids = new Set(others.map(({ id }) => id));
    return ({ id }: KnownPage) => !ids.has(id);
  };
  const [isRemoved, isAdded] = [notIn(pages), notIn(knownPages)];
  const back = pagesBroughtBack(access, pages.filter(isAdded));
  const moved = movedPages(knownPages, pages);
  const changes = [
    ...knownPages.flatMap((page, index) => (isRemoved(page) ? [`removed ${numbered(page, index)}`] : [])),
    ...pages.flatMap((page, index) => {
      if (back.has(page.id)) return [`brought back ${numbered(page, index)}, which an agent had made`];
      return isAdded(page) ? [`added ${numbered(page, index)}`] : [];
    }),
    ...pages.flatMap((page, index) => {
      const before = knownPages.findIndex(({ id }) => id === page.id);
      return moved.has(page.id) ? [`moved ${numbered(page, before)} to page ${index + 1}`] : [];
    }),
  ];
  if (changes.length === 0) return undefined;
  const more = changes.length > LISTED ? `, and ${changes.length - LISTED} more such changes` : "";
  return `They have ${changes.slice(0, LISTED).join(", ")}${more}. The deck has ${pages.length} pages now.`;
}
