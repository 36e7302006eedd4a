/** A deck's masters and layouts, and the slots that its layouts offer. */
import { resolveFontRef } from "../../../ooxml/drawing/portable.ts";
import { compact, getOrCreate } from "../../../shared/index.ts";
import {
  type EmuRect,
  elementDurableId,
  getSlideLinks,
  isShapeElement,
  type LayoutInfo,
  listMasterParts,
  listSlideLayouts,
  type MasterPartInfo,
  type OpenedPptx,
  type PackageArchive,
  PRESENTATION_PATH,
  readDefaultTextStyle,
  type SlideElement,
  type SlideSize,
  slideInheritanceCtx,
} from "../../file/index.ts";
import type { RenderNode } from "../../render/index.ts";
import type { WorkspaceRenderSlide } from "../rendering/render-cache.ts";
import { slideRenderer } from "../rendering/render-slide.ts";
import { readablePart } from "../session/document-state.ts";
import { documentOf, requireAccess, type Workspace } from "../session/workspace.ts";
import { type PlaceholderRef, placeholderOf, requireSlideInRange } from "./slide-lookup.ts";
import { themeColors } from "./theme-colors.ts";

interface LayoutSlot extends PlaceholderRef {
  readonly id: string;
  readonly name?: string;
  readonly offset: EmuRect;
}

export interface TemplateStructure {
  readonly masters: (MasterPartInfo & { readonly themePath?: string })[];
  readonly layouts: (LayoutInfo & { readonly slots: LayoutSlot[]; readonly masterPath?: string })[];
  readonly sizeEmu: SlideSize;
}

/** What one slide inherits from its template. */
export interface SlideTemplate {
  readonly layoutPath?: string;
  /** The theme's colours by slot, under the slide's colour map. */
  readonly colors: ReadonlyMap<string, string>;
  /** The size of running text, in points. */
  readonly textPt?: number;
  /** The default fonts of text boxes and of charts. */
  readonly fonts: readonly FontPair[];
  /** The default text colour of a text box. */
  readonly ink?: string;
}

type FontPair = readonly [inTextBox: string | undefined, inChart: string | undefined];

export function querySlideTemplate(workspace: Workspace, accessToken: string, slideIndex: number): SlideTemplate {
  const { opened } = documentOf(workspace, accessToken).state;
  const slide = requireSlideInRange(opened, slideIndex);
  const colors = new Map(themeColors(opened, slide).map(({ slot, color }) => [slot, color]));
  const { layoutPath, masterTextStyles, theme } = slideInheritanceCtx(opened.archive, slide.path);
  const drawn = readDefaultTextStyle(opened.archive, PRESENTATION_PATH, theme)?.levels[0];
  const { minorFont, minorEaFont } = theme ?? {};
  const fonts: FontPair[] = [[drawn?.latinFont ?? minorFont, minorFont]];
  if (minorEaFont) fonts.push([resolveFontRef(drawn?.eaFont, theme) ?? minorEaFont, minorEaFont]);
  return compact({ layoutPath, colors, textPt: masterTextStyles?.body?.levels[0]?.fontSize, fonts, ink: drawn?.color });
}

export function queryTemplateStructure(workspace: Workspace, accessToken: string): TemplateStructure {
  const { archive, deck } = documentOf(workspace, accessToken).state.opened;
  return {
    masters: listMasterParts(archive)
      .filter(({ kind }) => kind === "master")
      .map((master) => compact({ ...master, themePath: archive.relatedPath(master.partPath, "/theme") })),
    layouts: listSlideLayouts(archive).map((layout) => {
      const masterPath = archive.relatedPath(layout.path, "/slideMaster");
      return compact({ ...layout, slots: slotsOf(archive, layout.path), masterPath });
    }),
    sizeEmu: { ...deck.size },
  };
}

/** The target with which ops change an element of a master or layout, and so all slides that show it. */
export interface TemplateTarget {
  readonly part: string;
  readonly el: string;
}

/**
 * For each slide, the texts that it shows from its master and layout, by the ids that they have on the slide. Texts in
 * groups are missing, and so are those with a field such as the page number: ops can't edit the ones, and would replace
 * the others by plain text.
 */
export function queryTemplateTexts(workspace: Workspace, accessToken: string): readonly TemplateTargets[] {
  const { opened } = documentOf(workspace, accessToken).state;
  return getOrCreate(templateTexts, opened.archive, () => findTemplateTexts(opened));
}

type TemplateTargets = ReadonlyMap<string, TemplateTarget>;

/** The result is cached, since the archive of a published state never changes. */
const templateTexts = new WeakMap<PackageArchive, TemplateTargets[]>();

function findTemplateTexts({ archive, deck }: OpenedPptx): TemplateTargets[] {
  const parts = new Map<string, readonly SlideElement[]>();
  return deck.slides.map(({ path, decorations = [] }) => {
    const { masterPath, layoutPath } = archive.resolveSlideChain(path);
    const targets = [layoutPath, masterPath].flatMap((part) => {
      if (!part) return [];
      const elements = getOrCreate(parts, part, () => readablePart(archive, part)?.elements ?? []);
      const ids = elements.map((element) => elementDurableId(element));
      return elements.flatMap((element, at) => {
        const [el, text] = [ids[at], plainTextOf(element)];
        return el && text && ids.indexOf(el) === ids.lastIndexOf(el) ? [{ at, text, target: { part, el } }] : [];
      });
    });
    const shown = decorations.flatMap((element) => {
      // Decorations are numbered backwards from -1, in the order of their part.
      const isShown = ({ at, text }: (typeof targets)[number]) =>
        element.anchor.spIndex === -(at + 1) && text === plainTextOf(element);
      const found = targets.find(isShown);
      return found ? [[element.id, found.target] as const] : [];
    });
    return new Map(shown);
  });
}

/** The text of a shape. Undefined if it has none, or a field. */
function plainTextOf(element: SlideElement): string | undefined {
  const paragraphs = (isShapeElement(element) && element.text?.paragraphs) || [];
  if (paragraphs.some(({ runs }) => runs.some(({ field }) => field))) return undefined;
  return paragraphs.map(({ runs }) => runs.map(({ text }) => text).join("")).join("\n") || undefined;
}

/** An empty page of a layout, whose text placeholders show their sample texts. */
export function queryLayoutPage(
  workspace: Workspace,
  accessToken: string,
  layoutPath: string,
): WorkspaceRenderSlide | undefined {
  const { document, fitWidthPx } = requireAccess(workspace, accessToken);
  const { opened } = document.state;
  const layout = readablePart(opened.archive, layoutPath);
  if (!layout) return undefined;
  const page = slideRenderer(workspace, fitWidthPx, document.documentId)(opened, layout);
  const isPlace = (node: RenderNode) => "placeholder" in node && node.placeholder !== undefined;
  return {
    ...page,
    layoutPath,
    nodes: page.nodes.map((node) => (isPlace(node) ? node : { ...node, decoration: true })),
  };
}

/** A page to which this many slides link belongs to the deck's navigation, like its start page. */
const SHARED_LINKS = 3;

/** The ids of elements whose links lead to a page that few other slides link to, such as an arrow to the next page. */
export function queryUniqueLinks(workspace: Workspace, accessToken: string, slideIndex: number): string[] {
  const { opened } = documentOf(workspace, accessToken).state;
  const { slides } = opened.deck;
  const linksOn = slides.map((_, at) =>
    getSlideLinks(opened, at).flatMap(({ elementId, target }) =>
      target.kind === "slide" ? [{ elementId, to: target.slideIndex }] : [],
    ),
  );
  const least = Math.min(SHARED_LINKS, slides.length - 1);
  const isOwn = (to: number) => linksOn.filter((links) => links.some((link) => link.to === to)).length < least;
  return (linksOn[slideIndex] ?? []).flatMap(({ elementId, to }) => {
    const element = slides[slideIndex]?.elements.find(({ id }) => id === elementId);
    return element && isOwn(to) ? (elementDurableId(element) ?? []) : [];
  });
}

function slotsOf(archive: PackageArchive, layoutPath: string): LayoutSlot[] {
  return (readablePart(archive, layoutPath)?.elements ?? []).flatMap((element) => {
    const placeholder = placeholderOf(element);
    const id = elementDurableId(element) ?? element.id;
    return placeholder
      ? compact({ id, name: element.name, ...placeholder, offset: { ...element.transform.offset } })
      : [];
  });
}
