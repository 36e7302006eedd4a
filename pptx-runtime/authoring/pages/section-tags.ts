/**
 * Updates the tags with the name of a section that the deck's pages have. New pages get the tag of their section, and
 * the agent is told if a moved page has another tag than those around it.
 */
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { type SectionTag, sectionTags, tagAt, wordsOfTag } from "../habits/section-tags.ts";
import { nodeOp } from "../node-ops.ts";

/**
 * The ops that update the tags on a copied page, and a notice if the new page is between two sections. `place` is the
 * index of the new page.
 */
export function withSectionNamed(
  slides: readonly RenderSlide[],
  copied: number,
  place: number,
): { readonly ops: OpRecord[]; readonly notices: string[] } {
  const named = sectionTags(slides).flatMap((series) => {
    const own = series.find(({ slideIndex }) => slideIndex === copied);
    const like = tagAt(series, place);
    if (!own || !like) return [];
    const next = series.find(({ slideIndex }) => slideIndex === place);
    return {
      ops: likeTag(own, like, place),
      like,
      isBetween: next !== undefined && wordsOfTag(next) !== wordsOfTag(like),
    };
  });
  return {
    ops: named.flatMap(({ ops }) => ops),
    notices: named.flatMap(({ like, isBetween }) =>
      isBetween
        ? `The page's tag says ${JSON.stringify(wordsOfTag(like))}, as on the page before. If the new page begins the next section, change it.`
        : [],
    ),
  };
}

/**
 * The notice for a page that was moved to index `place`, between pages of another section. Only the agent can tell
 * whether its tag still applies. `order` has the previous index of each page.
 */
export function tagOfOldSection(slides: readonly RenderSlide[], order: readonly number[], place: number): string[] {
  return sectionTags(slides).flatMap((series) => {
    const tagOf = (page: number) => series.find(({ slideIndex }) => slideIndex === order[page]);
    const [before, own, after] = [place - 1, place, place + 1].map((page) => {
      const tag = tagOf(page);
      return tag && JSON.stringify(wordsOfTag(tag));
    });
    return own && before && before === after && own !== before
      ? `The page's tag still says ${own}, and those around it say ${before}. If the page belongs to their section now, change it.`
      : [];
  });
}

/** Each section may have its own colour. */
function likeTag({ info }: SectionTag, like: SectionTag, slideIndex: number): OpRecord[] {
  const { fill, textColor } = like.info;
  const text = wordsOfTag(like);
  return [
    ...(text === info.text.trim() ? [] : [nodeOp("setText", slideIndex, info, { paragraphs: [{ runs: [{ text }] }] })]),
    ...(fill && fill !== info.fill ? [nodeOp("setFill", slideIndex, info, { fill })] : []),
    ...(textColor && textColor !== info.textColor
      ? [nodeOp("setFont", slideIndex, info, { font: { color: textColor } })]
      : []),
  ];
}
