/**
 * Stores what an agent knows of a presentation between two of its sessions. The person may edit the file meanwhile,
 * perhaps in another program, which gives elements and pages other ids. So pages are recognised by their words.
 */
import { z } from "zod";
import { sha256 } from "../../../machine/index.ts";
import { isSameJson, sumOf } from "../../../shared/index.ts";
import { type SlideModel, slideDurableId } from "../../file/index.ts";
import { requireAccess, type Workspace } from "../session/workspace.ts";
import { type KnownPage, pagesOf } from "./known-pages.ts";
import { textsKnownAt } from "./page-texts.ts";

const pageSchema = z.object({ texts: z.array(z.string()), layout: z.string() });
type Page = z.infer<typeof pageSchema>;
/** The pages in the order of the deck. */
const deckSchema = z.array(pageSchema);
export type RememberedDeck = Page[];

export const recalledDeckSchema = z.object({
  known: deckSchema,
  /** What the agent knew before an interrupted run, which may have been undone. */
  knownBeforeRun: deckSchema.optional(),
  isCertain: z.boolean(),
});
export type RecalledDeck = z.infer<typeof recalledDeckSchema>;

function layoutOf({ elements }: SlideModel): string {
  const boxes = elements.map(({ type, transform: { offset, rot } }) => [type, ...Object.values(offset), rot]);
  return sha256(JSON.stringify(boxes)).slice(0, 12);
}

export function rememberTexts(workspace: Workspace, accessToken: string): RememberedDeck {
  const { document, knownTexts } = requireAccess(workspace, accessToken);
  const present = textsKnownAt(document.state);
  return document.state.opened.deck.slides.map((slide) => {
    const id = slideDurableId(slide);
    const known = knownTexts?.get(id);
    return { texts: [...(present.get(id)?.keys() ?? [])].map((at) => known?.get(at) ?? ""), layout: layoutOf(slide) };
  });
}

function wordsInCommon(texts: readonly string[], others: readonly string[]): number {
  const rest = new Set(others);
  return texts.filter((text) => text !== "" && rest.delete(text)).length;
}

const hasWords = ({ texts }: Page) => texts.some((text) => text.trim());

/**
 * Matches the remembered pages with the present ones. Unchanged pages are matched first, then those with the most words
 * in common. A page without any common words may have been rewritten in its position.
 */
function recalledPages(
  remembered: RememberedDeck,
  present: readonly { readonly id: string; readonly page: Page }[],
  now: readonly KnownPage[],
): KnownPage[] {
  const whole = present.map(({ page }) => JSON.stringify(page));
  const pairs = remembered.flatMap((page, was) => {
    const text = JSON.stringify(page);
    return present.map(({ page: other }, is) => {
      const likeness = whole[is] === text ? Number.POSITIVE_INFINITY : wordsInCommon(page.texts, other.texts);
      const isRewritten = was === is && (hasWords(other) || !hasWords(page));
      return { was, is, likeness, distance: Math.abs(was - is), isMeant: likeness > 0 || isRewritten };
    });
  });
  pairs.sort((a, b) => (a.likeness === b.likeness ? a.distance - b.distance : b.likeness > a.likeness ? 1 : -1));
  const found = new Map<number, number>();
  const taken = new Set<number>();
  for (const { was, is, isMeant } of pairs) {
    if (!isMeant || found.has(was) || taken.has(is)) continue;
    found.set(was, is);
    taken.add(is);
  }
  return remembered.map(({ texts }, was) => {
    const page = now[found.get(was) ?? -1];
    // The last text is the page's notes.
    return page ?? { id: `removed ${was}`, title: texts.slice(0, -1).find((text) => text.trim()) ?? "" };
  });
}

/**
 * Tells whether most of what a deck said is still there. Each line counts once and by its length: page numbers, footers
 * and headings are the same in many decks, but say little.
 */
function isSameDeck(remembered: RememberedDeck, present: RememberedDeck): boolean {
  const linesOf = (pages: RememberedDeck) =>
    new Set(pages.flatMap(({ texts }) => texts.flatMap((text) => text.split("\n"))));
  const [said, says] = [linesOf(remembered), linesOf(present)];
  const lengthOf = (lines: readonly string[]) => sumOf(lines.map((line) => line.trim().length));
  return 2 * lengthOf([...said].filter((line) => says.has(line))) > lengthOf([...said]);
}

/** How many texts are in only one of the two decks. */
function differenceOf(deck: RememberedDeck, other: RememberedDeck): number {
  const partsOf = (pages: RememberedDeck) => pages.flatMap(({ layout, texts }) => [layout, ...texts]);
  const rest = partsOf(other);
  const lost = partsOf(deck).filter((part) => {
    const at = rest.indexOf(part);
    if (at >= 0) rest.splice(at, 1);
    return at < 0;
  });
  return lost.length + rest.length;
}

/**
 * Sets what the agent knows to what was stored. Returns whether the presentation has changed since. If the file may be
 * a different one, the stored texts only count if most of them are still there.
 */
export function recallTexts(
  workspace: Workspace,
  accessToken: string,
  { known, knownBeforeRun = known, isCertain }: RecalledDeck,
): boolean {
  const access = requireAccess(workspace, accessToken);
  const { document, knownTexts } = access;
  const { slides } = document.state.opened.deck;
  const texts = textsKnownAt(document.state);
  const pages = slides.map((slide) => {
    const places = texts.get(slideDurableId(slide)) ?? new Map<string, string>();
    return { id: slideDurableId(slide), places, page: { texts: [...places.values()], layout: layoutOf(slide) } };
  });
  const present = pages.map(({ page }) => page);
  const remembered = differenceOf(knownBeforeRun, present) < differenceOf(known, present) ? knownBeforeRun : known;
  if (!isCertain && !isSameDeck(remembered, present)) return false;
  access.knownPages = recalledPages(remembered, pages, pagesOf(document.state));
  for (const [index, { id, places, page }] of pages.entries()) {
    const inPlace = remembered[index];
    if (inPlace && isSameJson(inPlace, page)) continue;
    const [best] = remembered
      .map((one) => ({ one, count: wordsInCommon(one.texts, page.texts) + (one === inPlace ? 0.5 : 0) }))
      .sort((a, b) => b.count - a.count);
    const rest = [...(best && best.count > 0 ? best.one.texts : [])];
    const changed: string[] = [];
    const known = new Map(places);
    for (const [at, text] of places) {
      const found = rest.indexOf(text);
      if (found < 0) changed.push(at);
      else rest.splice(found, 1);
    }
    for (const at of changed) known.set(at, rest.shift() ?? "");
    knownTexts?.set(id, known);
  }
  return !isSameJson(remembered, present);
}
