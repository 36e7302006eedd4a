/** Gives new and moved pages the tag of the section in which they stand. */
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { type SectionTag, sectionTags, tagAt, wordsOfTag } from "../habits/section-tags.ts";
import { nodeOp } from "../node-ops.ts";

/**
 * The ops that update the tags on the copy of a page, and a notice if the new page stands between two sections. `place`
 * is its index.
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
 * The ops for a page that was moved into the midst of another section. `order` names for each page the slide that it
 * was. At the border between two sections, a page keeps its tag.
 */
export function withSectionsMoved(slides: readonly RenderSlide[], order: readonly number[]): OpRecord[] {
  return sectionTags(slides).flatMap((series) => {
    const tags = order.map((source) => series.find(({ slideIndex }) => slideIndex === source));
    return tags.flatMap((tag, at) => {
      const [before, after] = [tags[at - 1], tags[at + 1]];
      const isWithin = before && after && wordsOfTag(before) === wordsOfTag(after);
      return tag && isWithin ? likeTag(tag, before, at) : [];
    });
  });
}

/** Sections may have colours of their own. */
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
