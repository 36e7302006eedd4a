/** The reading methods of the pages' slides API that the document alone can answer. */
import { compact, groupBy } from "../../../shared/index.ts";
import {
  builtinLayoutInfos,
  designName,
  type ElementLink,
  elementSpid,
  getChartElementData,
  getElementLink,
  getRunLinks,
  getSections,
  getSlideComments,
  getSlideLinks,
  getSlideNotes,
  getSlideTransition,
  hasThreadedComments,
  inBuiltinOrder,
  isAdoptedLayout,
  listSlideLayouts,
  type OpenedPptx,
  readHeaderFooter,
  type SlideModel,
  shouldOfferBuiltinLayouts,
  slideDurableId,
} from "../../file/index.ts";
import { slideAt } from "../rendering/render-slide.ts";
import { documentOf, type Workspace } from "../session/workspace.ts";
import { chartColorSchemes } from "./chart-color-schemes.ts";
import { animationTargets } from "./slide-lookup.ts";
import { themeColors } from "./theme-colors.ts";

export type SlidesApiAnswer = { readonly handled: true; readonly value: unknown } | { readonly handled: false };

/** A reading method. Its arguments come from a page, unchecked. */
type Read = (opened: OpenedPptx, args: readonly unknown[]) => unknown;

interface SlideRead {
  readonly opened: OpenedPptx;
  readonly slide: SlideModel;
  readonly index: number;
  /** The second argument, if it is a string. */
  readonly elementId: string | undefined;
}

/** Wraps a method whose first argument is a slide index. `fallback` is its answer if there is no such slide. */
function ofSlide(fallback: unknown, read: (target: SlideRead) => unknown): Read {
  return (opened, [index, elementId]) => {
    const slide = slideAt(opened, index);
    if (!slide) return structuredClone(fallback);
    return read({
      opened,
      slide,
      index: Number(index),
      elementId: typeof elementId === "string" ? elementId : undefined,
    });
  };
}

const READS: Readonly<Record<string, Read>> = {
  getSections,
  getLayouts: offeredLayouts,
  getChartColorSchemes: chartColorSchemes,
  getThemeColors: ofSlide([], ({ opened, slide }) => themeColors(opened, slide)),
  getNotes: ofSlide("", ({ opened, slide }) => getSlideNotes(opened.archive, slide.path)),
  getComments: ofSlide([], ({ opened, slide }) => getSlideComments(opened.archive, slide.path)),
  hasThreadedComments: ofSlide(false, ({ opened, slide }) => hasThreadedComments(opened.archive, slide.path)),
  getTransition: ofSlide("none", ({ slide }) => getSlideTransition(slide)),
  getAnimations: ofSlide([], ({ slide }) => resolvedAnimations(slide)),
  getShapeKeys: ofSlide([], ({ slide }) =>
    slide.elements.map((element) => ({ sourceId: element.id, spid: elementSpid(element), name: element.name ?? "" })),
  ),
  getLink: ofSlide(null, ({ opened, index, elementId }) =>
    elementId ? getElementLink(opened, index, elementId) : null,
  ),
  getSlideLinks: ofSlide([], ({ opened, index }) => getSlideLinks(opened, index).map((link) => forPage(opened, link))),
  getRunLinks: ofSlide([], ({ opened, index }) => getRunLinks(opened, index).map((link) => forPage(opened, link))),
  getHeaderFooter: ofSlide({ footer: null, slideNum: false, date: null }, ({ slide }) => readHeaderFooter(slide)),
  getChartData: ofSlide(null, ({ slide, elementId }) => (elementId ? getChartElementData(slide, elementId) : null)),
};

export function querySlidesApi(
  workspace: Workspace,
  accessToken: string,
  method: string,
  args: readonly unknown[],
): SlidesApiAnswer {
  const { opened } = documentOf(workspace, accessToken).state;
  const read = Object.hasOwn(READS, method) ? READS[method] : undefined;
  return read ? { handled: true, value: read(opened, args) } : { handled: false };
}

/**
 * The layouts that a page can take. They are those of its own master: a layout of another would change the page's
 * design.
 */
function offeredLayouts({ archive, deck }: OpenedPptx) {
  const byMaster = groupBy(listSlideLayouts(archive), ({ path }) => archive.relatedPath(path, "/slideMaster"));
  if (byMaster.size === 0) byMaster.set(undefined, []);
  const designs = numbered([...byMaster.keys()].map((masterPath) => masterPath && designName(archive, masterPath)));
  const layouts = [...byMaster].flatMap(([masterPath, listed], index) => {
    const adopted = listed.filter(({ path }) => isAdoptedLayout(archive, path));
    const own = listed.filter((layout) => !adopted.includes(layout));
    const missing = () => builtinLayoutInfos(deck.size, new Set(own.map(({ name }) => name)));
    const offered = shouldOfferBuiltinLayouts(own) ? inBuiltinOrder([...own, ...missing()]) : own;
    return [...offered, ...adopted].map((layout) => compact({ ...layout, masterPath, design: designs[index] }));
  });
  return { layouts, size: { ...deck.size } };
}

/** Names with a number added where several are the same, as for layouts. */
function numbered(names: readonly (string | undefined)[]): (string | undefined)[] {
  const taken = new Set<string | undefined>();
  return names.map((name) => {
    let own = name;
    for (let number = 1; name && taken.has(own); number++) own = `${number}_${name}`;
    taken.add(own);
    return own;
  });
}

function resolvedAnimations(slide: SlideModel) {
  return animationTargets(slide).flatMap(([{ spid: _, ...animation }, element]) =>
    element ? { sourceId: element.id, targetName: element.name || element.type, ...animation } : [],
  );
}

/** A link with the id of the slide that it leads to, since the page may show that at another place. */
function forPage<Link extends ElementLink>({ deck }: OpenedPptx, { elementId, target, ...link }: Link) {
  const slide = target.kind === "slide" ? deck.slides[target.slideIndex] : undefined;
  return { sourceId: elementId, ...link, target: slide ? { ...target, slideId: slideDurableId(slide) } : target };
}
