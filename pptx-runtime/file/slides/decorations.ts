/** Reads the shapes behind a slide's own elements: those of its master and layout, and the footers that are on. */
import {
  detachedAnchor,
  FOOTER_TYPES,
  type SlideElement,
  type SlideModel,
  type SlideParseContext,
} from "../model/index.ts";
import type { PackageArchive } from "../package/index.ts";
import { shapeReader } from "./dispatch.ts";
import { type SlideInheritance, slideInheritanceCtx } from "./inheritance.ts";
import { slidePosition } from "./part-readings.ts";
import { readVmlPreviews } from "./related-parts.ts";
import { readTemplate, type Template } from "./template.ts";

interface DecorationOptions {
  /** The types of placeholders to show. All others only serve as templates. */
  readonly hfTypes?: readonly string[];
  /** Leaves out everything except placeholders. */
  readonly hideShapes?: boolean;
  readonly slideNum?: number;
}

/**
 * Creates the decorations of the master, followed by those of the layout. The slide's `masterSpHidden` is respected.
 */
export function buildDecorations(
  archive: PackageArchive,
  slide: Pick<SlideModel, "path" | "elements" | "masterSpHidden">,
  inherited: SlideInheritance = slideInheritanceCtx(archive, slide.path),
): SlideElement[] {
  const { theme, masterPlaceholders, masterTextStyles } = inherited;
  const master = readTemplate(archive, inherited.masterPath);
  const layout = readTemplate(archive, inherited.layoutPath);
  const position = slidePosition(archive, slide.path);
  const slideNum = position === undefined ? undefined : position + 1;
  const hfTypes = FOOTER_TYPES.filter((type) => {
    const states = [layout?.footers[type], master?.footers[type]];
    const isOn = states.includes("on") && !states.includes("off");
    return isOn && !slide.elements.some((element) => placeholderType(element) === type);
  });

  const fromMaster = parseDecorations(
    master,
    { theme, mediaRels: inherited.masterMediaRels, vmlPreviews: readVmlPreviews(archive, inherited.masterPath) },
    {
      hfTypes: hfTypes.filter((type) => !layout?.placeholderTypes.has(type)),
      hideShapes: slide.masterSpHidden || layout?.hidesMasterShapes,
      slideNum,
    },
  );
  const fromLayout = parseDecorations(
    layout,
    {
      theme,
      mediaRels: inherited.layoutMediaRels,
      vmlPreviews: readVmlPreviews(archive, inherited.layoutPath),
      masterPlaceholders,
      masterTextStyles,
    },
    { hfTypes, hideShapes: slide.masterSpHidden, slideNum },
  );
  return [...fromMaster, ...fromLayout];
}

/** The maximum cost of a slide's decorations, relative to simple shapes. It is computed without creating them. */
export function inheritedWeight(archive: PackageArchive, slidePath: string): number {
  const { masterPath, layoutPath } = archive.resolveSlideChain(slidePath);
  return (readTemplate(archive, masterPath)?.weight ?? 0) + (readTemplate(archive, layoutPath)?.weight ?? 0);
}

/** Reads the decorations of a master or layout. */
export function parseDecorations(
  template: Template | undefined,
  ctx: SlideParseContext,
  { hfTypes = [], hideShapes = false, slideNum }: DecorationOptions = {},
): SlideElement[] {
  const readShape = shapeReader(ctx);
  return (template?.shapes ?? []).flatMap((shape, index) => {
    const wanted = shape.holdsPlaceholder ? hfTypes.length > 0 : !hideShapes;
    const node = wanted ? shape.node() : undefined;
    const element = node && readShape(node, detachedAnchor(-(index + 1)));
    if (!element || (element.type === "passthrough" && !element.previewPicture && !element.previewGroup)) return [];
    if (!shape.holdsPlaceholder && hasNoPosition(element)) return [];
    if (shape.holdsPlaceholder && !hfTypes.includes(placeholderType(element) ?? "")) return [];
    if (slideNum !== undefined) substituteSlideNum(element, slideNum);
    return [element];
  });
}

/** Whether a text has no position. Such texts would all be in the corner of the page. */
function hasNoPosition(element: SlideElement): boolean {
  return "text" in element && Object.values(element.transform.offset).every((length) => length === 0);
}

function placeholderType(element: SlideElement): string | undefined {
  return "placeholder" in element ? element.placeholder : undefined;
}

function substituteSlideNum(element: SlideElement, slideNum: number): void {
  if (element.type === "group") {
    for (const child of element.children) substituteSlideNum(child, slideNum);
  } else if ("text" in element) {
    for (const run of element.text?.paragraphs.flatMap((paragraph) => paragraph.runs) ?? []) {
      if (run.field === "slidenum") run.text = String(slideNum);
    }
  }
}
