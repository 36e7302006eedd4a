/** Composes all pages of a plan on a template pack that describes the looks of its content. */

import type { BlockRegion } from "../../analysis/index.ts";
import type { SlideSize } from "../../file/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import type { ContentBlock, DeckPlanPage } from "../blocks/content-block.ts";
import { CONTENT_ROLE } from "../deck/page-plan.ts";
import { sourceIndex, type Template } from "../deck/structure.ts";
import { type DesignedPage, designedPage, holdsAll } from "./designed-page.ts";
import type { PackLook } from "./palette.ts";
import { DESIGN_SIZE, pageSlots } from "./slots.ts";

const SECTION_ROLE = "section";
const TYPED_NUMBER = /^[\d一二三四五六七八九十]+\s*[.、．:：]\s*/;
/** The role of the last page. If its text doesn't fit the template's closing page, a content page is used instead. */
const CLOSING_ROLE = "closing";

interface DesignedDeck {
  /** The template's pages, before the deck's own are made from them. */
  readonly slides: readonly RenderSlide[];
  readonly template: Template;
  readonly look: PackLook;
  /** The region for content. */
  readonly region: BlockRegion;
  /** The page types by page number. */
  readonly cells: Readonly<Record<string, number>>;
  readonly size: SlideSize;
}

export function designedPages(pages: readonly DeckPlanPage[], deck: DesignedDeck): DesignedPage[] {
  const [cover] = pages[0]?.blocks ?? [];
  const deckTitle = cover?.kind === "text" ? cover.text : "";
  const { x, y, w, h } = deck.region;
  const region = { x: x * DESIGN_SIZE.w, y: y * DESIGN_SIZE.h, w: w * DESIGN_SIZE.w, h: h * DESIGN_SIZE.h };
  const slotsOf = (role: string) => {
    const source = deck.slides[sourceIndex(deck.template, role) ?? 0];
    return source ? pageSlots(source) : [];
  };
  return pages.map((planned, slideIndex) => {
    const isCramped = planned.role === CLOSING_ROLE && !holdsAll({ slots: slotsOf(planned.role), page: planned });
    const page = isCramped ? { ...planned, role: CONTENT_ROLE } : planned;
    return designedPage(
      {
        slideIndex,
        page,
        cell: deck.cells[slideIndex + 1],
        slots: slotsOf(page.role),
        region,
        look: deck.look,
        deckTitle,
        ...(page.role === SECTION_ROLE && { number: String(sectionNumber(pages, slideIndex)).padStart(2, "0") }),
      },
      deck.size,
    );
  });
}

/**
 * The number that a section has in the list on an earlier page. The first section in that list isn't necessarily the
 * first one with its own page.
 */
function sectionNumber(pages: readonly DeckPlanPage[], slideIndex: number): number {
  const title = pages[slideIndex]?.blocks.flatMap((block) =>
    block.kind === "text" && (block.role ?? "title") === "title" ? block.text : [],
  )[0];
  const lists = pages.slice(0, slideIndex).flatMap(({ blocks }) => blocks.map(listedIn));
  const places = lists.map((items) => items.findIndex((item) => item.replace(TYPED_NUMBER, "") === title));
  const place = places.find((at) => at >= 0);
  if (place !== undefined) return place + 1;
  return pages.slice(0, slideIndex + 1).filter(({ role }) => role === SECTION_ROLE).length;
}

function listedIn(block: ContentBlock): string[] {
  if (block.kind === "bullets") return block.items;
  return block.kind === "cards" ? block.items.map(({ title }) => title) : [];
}
