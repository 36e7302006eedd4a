/** Tells agents how to change what pages show from their masters and layouts, such as footers and side menus. */
import { getOrCreate } from "../../../shared/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { collectNodeInfos, hasText, type NodeInfo } from "./node-infos.ts";

interface TemplateTarget {
  readonly part: string;
  readonly el: string;
}

/** The targets for ops on the texts of a slide's master and layout, by the ids that these have on the slide. */
export type TemplateTargets = ReadonlyMap<string, TemplateTarget>;

export const TEMPLATE_TEXT_USAGE =
  'Texts of the master or layout are changed there, for all pages that show them: send apply_ops {"op":"setText","target":{"part":…,"el":…},"paragraphs":[…]} with the whole new text, one op for each part named here.';

/**
 * Names the targets of a page's texts. Each layout may have its own copy of a footer or menu, so a text's targets include
 * those of the same text on other pages.
 */
export function formatTemplateTexts(
  slides: readonly RenderSlide[],
  slideIndex: number,
  targetsBySlide: readonly TemplateTargets[],
): string | undefined {
  const templateTexts = (at: number) => {
    const slide = slides[at];
    const infos = slide && targetsBySlide[at]?.size ? collectNodeInfos(slide) : [];
    return infos.flatMap((info) => {
      const target = info.locked && hasText(info) && targetsBySlide[at]?.get(info.id);
      return target ? [{ id: info.id, key: textAndPlace(info), target }] : [];
    });
  };
  const own = templateTexts(slideIndex);
  if (own.length === 0) return undefined;
  const copies = new Map<string, Map<string, Set<string>>>();
  for (const { key, target } of slides.flatMap((_, at) => templateTexts(at))) {
    const partsById = getOrCreate(copies, key, () => new Map<string, Set<string>>());
    getOrCreate(partsById, target.el, () => new Set()).add(target.part);
  }
  // The texts of a menu are usually all in the same parts, which are then named once.
  const lines = new Map<string, string[]>();
  for (const { id, key } of own) {
    for (const [el, parts] of copies.get(key) ?? []) {
      getOrCreate(lines, [...parts].toSorted().join(", "), () => []).push(`${id} is el "${el}"`);
    }
  }
  return [TEMPLATE_TEXT_USAGE, ...[...lines].map(([parts, ids]) => `In ${parts}: ${ids.join(", ")}`)].join("\n");
}

function textAndPlace({ text, x, y }: NodeInfo): string {
  return JSON.stringify([text, x, y]);
}
