/**
 * Plans a new page that looks like the deck's other pages. `planNewPage` does so in these steps:
 *
 * 1. `pageTexts` finds the title and the running text among the agent's ops.
 * 2. `barePage` chooses how the page begins: as a copy of another page (the model), as an empty page of a layout, or
 *    blank. It also collects what the later steps need, such as the content area, the deck's looks, and the places for
 *    title and running text.
 * 3. `filledParts` converts the agent's ops. Title and running text go into their places, and other elements get the
 *    deck's looks.
 * 4. `makingOps` builds the ops that create the page. A copy loses its model's own content.
 *
 * Finally, page numbers, chapter menus and section tags that are typed on the pages are updated.
 */
import { isRecord, mapValues } from "../../../shared/index.ts";
import { withPixelSizes } from "../../agent-ops/index.ts";
import { isFooterType } from "../../file/portable.ts";
import type { OpRecord } from "../../ops/portable.ts";
import { inDeckCorners } from "../drawn/card-shape.ts";
import { inPageSize } from "../drawn/other-canvas.ts";
import { textOf } from "../drawn/sent-texts.ts";
import { placeholderOf, sharedElements } from "../habits/page-frame.ts";
import { pageOfSection } from "../habits/section-tags.ts";
import { barePage, makingOps, ofThatPageAlone, type Places } from "./bare-page.ts";
import { withChapterHighlighted } from "./chapter-menu.ts";
import { opensChapter } from "./chapter-pages.ts";
import { filledParts, fittedTitle } from "./filled-page.ts";
import { sentLine, usualLine } from "./line-below-title.ts";
import { type PageTexts, pageTexts, ROLES } from "./page-texts.ts";
import { withSectionNamed } from "./section-tags.ts";
import type { NewPageDeck } from "./starting-page.ts";
import { withPageAdded } from "./typed-numbers.ts";

const EMPTY_CHAPTER =
  "The page has nothing but its title, since the deck has no pages that open chapters, nor a cover to go by. Say below it what the chapter is about.";

interface NewPagePlan {
  /** Ops that create the page. They run first. */
  readonly making: OpRecord[];
  /** The elements of which the new page gets copies after it was created, and the page that has them. */
  readonly shared: string[];
  readonly sharedFrom: number;
  readonly ops: OpRecord[];
  /** Ops that run after `ops`, on the new page as well. */
  readonly shaping: OpRecord[];
  /**
   * Ops that correct the page numbers typed on later pages. They run once the new page is in its final position. Their
   * number isn't limited.
   */
  readonly renumbering: OpRecord[];
  /** Tells the agent about changes to what it has sent. */
  readonly notices: string[];
}

/**
 * Plans a new page from the ops that an agent sent, in pixels. The page is created behind its anchor; `place` is the
 * position to which the caller moves it afterwards.
 */
export function planNewPage(
  deck: NewPageDeck,
  anchor: number,
  sent: readonly OpRecord[],
  place = anchor + 1,
): NewPagePlan {
  const { slides } = deck;
  const page = slides[anchor];
  if (!page) throw new Error(`there is no page ${anchor + 1} to follow`);
  const { ops, notices: canvasNotice } = inPageSize(withPixelSizes(sent, page.scale), page);
  const line = sentLine(ops, usualLine(slides), deck.fonts?.flat() ?? []);
  const texts = pageTexts(ops, page, line?.sent);
  const bare = barePage(deck, anchor, page, texts);
  const { copied, titledLike, chapter } = bare;
  const title = chapter?.words ?? textOf(texts.title?.paragraphs);
  const likeIndex = copied?.slideIndex ?? titledLike?.slideIndex ?? anchor;
  const numbers = withPageAdded(slides, copied, place);
  const menu = withChapterHighlighted(slides, { copied: likeIndex, place, title: title.trim() });
  const section = withSectionNamed(slides, likeIndex, place);

  const { parts, notices } = filledParts(bare, line);
  const filled = parts.map(({ op }) => op);
  const { shaped, shaping } = bare.isOwnDesign
    ? { shaped: filled, shaping: [] }
    : inDeckCorners(filled, slides, anchor);
  const ids = idsOf(texts, bare.places);
  const sharedFrom = menu.like ?? pageOfSection(slides, place) ?? titledLike?.slideIndex ?? anchor;
  const ofOthers = ofThatPageAlone(deck, sharedFrom);
  const isEmptyChapter = bare.isOnlyTitle && !bare.isChapter && !chapter && opensChapter(title.trim());
  // A template's layout for chapters may have no footer, and a background on which the footer wouldn't be readable.
  const isBare = bare.isChapter && !bare.empty?.nodes.some((node) => isFooterType(placeholderOf(node)));
  return {
    making: [
      ...makingOps(bare, [...numbers.onPage, ...menu.ops, ...section.ops, ...(chapter?.ops ?? [])]),
      ...parts.flatMap(({ making = [] }) => making),
    ],
    shared:
      copied || isBare ? [] : sharedElements(slides, sharedFrom).flatMap(({ id }) => (ofOthers.includes(id) ? [] : id)),
    sharedFrom,
    ops: shaped.map((op) => withIds(op, ids)),
    shaping: [
      ...shaping,
      ...parts.flatMap((part) => part.shaping ?? []),
      ...(texts.title ? fittedTitle(bare, title) : []),
    ],
    renumbering: numbers.onOthers,
    notices: [
      ...canvasNotice,
      ...(chapter?.notices ?? []),
      ...(isEmptyChapter ? [EMPTY_CHAPTER] : []),
      ...menu.notices,
      ...section.notices,
      ...notices,
      ...(numbers.onOthers.length > 0 ? ["The page numbers typed on the pages behind it moved on."] : []),
      ...parts.flatMap(({ notice }) => notice ?? []),
      ...(shaping.length > 0 ? ["Rounded boxes got corners like the deck's own; setShapeAdjust gives others."] : []),
    ],
  };
}

function idsOf(texts: PageTexts, places: Places): ReadonlyMap<string, string> {
  return new Map(
    ROLES.flatMap((role) => {
      const [op, place] = [texts[role], places[role]];
      const names = [role, ...(typeof op?.clientRef === "string" ? [op.clientRef] : [])];
      return op && place ? names.map((name) => [`@${name}`, place.id] as const) : [];
    }),
  );
}

/**
 * Replaces references such as `@title` by the ids of their elements. `text` fields are left alone, since they contain
 * words.
 */
function withIds<Value>(value: Value, ids: ReadonlyMap<string, string>): Value;
function withIds(value: unknown, ids: ReadonlyMap<string, string>): unknown {
  if (typeof value === "string") return ids.get(value) ?? value;
  if (Array.isArray(value)) return value.map((item) => withIds(item, ids));
  if (!isRecord(value)) return value;
  return mapValues(value, (field, key) => (key === "text" ? field : withIds(field, ids)));
}
