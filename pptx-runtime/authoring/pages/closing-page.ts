/** Pages that close a deck, with thanks or an invitation to ask. New ones look like the deck's cover. */
import { bottomOf } from "../../analysis/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import type { ModelPage } from "../habits/model-page.ts";
import { isCoverOf, openingPage } from "./chapter-pages.ts";

const GOODBYE =
  /谢谢|謝謝|感[谢謝](?:聆听|倾听|观看|您|大家|各位|$)|^致谢$|指正|\bthank(?:s| you)\b|^(?:q ?& ?a|(?:any )?questions|the end)\b/i;
/**
 * The maximum text lengths of a closing page, in characters. With more text, it is a content page, whatever its title
 * is.
 */
const MAX_LENGTH = { title: 40, page: 200 };

/** Tells whether a page with this title and this many characters in all its texts closes a deck. */
export function isGoodbye(title: string, length: number): boolean {
  return GOODBYE.test(title) && isShortGoodbye(title, length);
}

export function isShortGoodbye(title: string, length: number): boolean {
  return title.length <= MAX_LENGTH.title && length <= MAX_LENGTH.page;
}

/** The page that a new closing page is a copy of: the deck's own closing page, or else its cover. */
export function closingModel(
  slides: readonly RenderSlide[],
  { title, body }: { readonly title: string; readonly body: string },
): ModelPage | undefined {
  const [first, ...others] = slides;
  if (!first || others.length === 0 || !isGoodbye(title, title.length + body.length)) return undefined;
  const read = (slide: RenderSlide, at: number, isAnywhere: boolean) =>
    openingPage(slide, at, isAnywhere, MAX_LENGTH.page) ?? [];
  const own = others.flatMap((slide, at) => read(slide, at + 1, true)).filter((page) => isGoodbye(page.title.text, 0));
  const models = [...own.toReversed(), ...[first].flatMap((slide) => read(slide, 0, isCoverOf(slides)))];
  return body ? models.flatMap((model) => withText(model) ?? [])[0] : models[0];
}

/** The model with its subtitle as the place for the text. Undefined if it has no text below or beside its title. */
function withText(model: ModelPage): ModelPage | undefined {
  const { title, content } = model;
  const below = content.filter((info) => bottomOf(info) > title.y + title.h / 2);
  const [body] = below.sort((a, b) => (b.fontSizePx ?? 0) - (a.fontSizePx ?? 0) || a.y - b.y);
  return body && { ...model, body, hasTextPlace: true, content: content.filter((info) => info !== body) };
}
