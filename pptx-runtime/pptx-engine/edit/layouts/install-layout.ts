/** A built-in layout becomes a part of the package when it is first chosen. */

import { findElement, findStartTag, rewriteElement, xmlTag } from "../../../../ooxml/index.ts";
import {
  addLayout,
  type LayoutInfo,
  type LayoutPlaceholder,
  layoutPartXml,
  listSlideLayouts,
  placeholderSpXml,
} from "../../deck/index.ts";
import type { OpenedPptx, SlideModel } from "../../model/index.ts";
import { builtinLayoutInfos } from "./builtin-layouts.ts";

/** By placeholder type. Under a master without text styles a title would look like any other text. */
const TEXT_STYLES: Readonly<Record<string, { readonly sz: number; readonly algn?: string }>> = {
  ctrTitle: { sz: 6000, algn: "ctr" },
  subTitle: { sz: 2400, algn: "ctr" },
  title: { sz: 4400 },
  body: { sz: 2800 },
};

/**
 * The part for a path from the layout listing. For a built-in layout that is the deck's layout of its name, which is
 * added to the slide's master when there is none. Any other path comes back as it is.
 */
export function ensureLayoutPart({ archive, deck }: OpenedPptx, slide: SlideModel, path: string): string {
  const builtin = builtinLayoutInfos(deck.size, new Set()).find((layout) => layout.path === path);
  if (!builtin) return path;
  const installed = listSlideLayouts(archive).find(({ name }) => name === builtin.name);
  if (installed) return installed.path;
  const { masterPath } = archive.resolveSlideChain(slide.path);
  const master = masterPath && archive.readText(masterPath);
  return (master && addLayout(archive, builtinLayoutXml(builtin, hasTextStyles(master)), masterPath)) || path;
}

function hasTextStyles(masterXml: string): boolean {
  const styles = findElement(masterXml, "p:txStyles");
  return styles !== undefined && findStartTag(masterXml, "a:lvl1pPr", styles.start, styles.end) !== undefined;
}

function builtinLayoutXml({ name, layoutType, placeholders }: LayoutInfo, inheritsStyles: boolean): string {
  const shapes = placeholders.map((slot, index) => {
    const shape = placeholderSpXml(slot, index + 2);
    return inheritsStyles ? shape : withTextStyle(shape, slot);
  });
  return layoutPartXml(name, shapes.join(""), { type: layoutType, preserve: 1 });
}

function withTextStyle(shape: string, { type }: LayoutPlaceholder): string {
  const { sz, algn } = TEXT_STYLES[type] ?? {};
  const firstLevel = xmlTag("a:lvl1pPr", { algn }, xmlTag("a:defRPr", { sz }));
  return rewriteElement(shape, "a:lstStyle", () => xmlTag("a:lstStyle", {}, firstLevel));
}
