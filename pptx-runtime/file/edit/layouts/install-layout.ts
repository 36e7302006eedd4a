/** Adds a built-in layout to the package when it is first chosen. */

import { rewriteElement, setAttr, xmlTag } from "../../../../ooxml/index.ts";
import {
  addLayout,
  type LayoutInfo,
  type LayoutPlaceholder,
  layoutPartXml,
  listLevels,
  listSlideLayouts,
  placeholderSpXml,
  statesAllTitles,
  TITLE_SIZE,
} from "../../deck/index.ts";
import type { OpenedPptx, SlideModel } from "../../model/index.ts";
import { builtinLayoutInfos } from "./builtin-layouts.ts";

const oneLevel = (sz: number, algn?: string) => xmlTag("a:lvl1pPr", { algn }, xmlTag("a:defRPr", { sz }));
const oneLine = (sz: number, algn?: string) =>
  xmlTag("a:lvl1pPr", { marL: 0, indent: 0, algn }, `<a:buNone/>${xmlTag("a:defRPr", { sz })}`);

/**
 * The text styles by placeholder type, or by layout type and placeholder type. They are needed for masters without text
 * styles, where a title would look like any other text and a list would have no bullets.
 */
const TEXT_STYLES: Readonly<Record<string, { readonly levels: string; readonly anchor?: string }>> = {
  ctrTitle: { levels: oneLevel(6000, "ctr"), anchor: "b" },
  subTitle: { levels: oneLine(2400, "ctr") },
  title: { levels: oneLevel(TITLE_SIZE), anchor: "ctr" },
  body: { levels: listLevels() },
  "secHead/title": { levels: oneLevel(6000), anchor: "b" },
  "secHead/body": { levels: oneLine(2400) },
};

/**
 * The layout part for a path from the list of layouts. For a built-in layout, this is the one with its name under the
 * slide's master, which is added if necessary. Any other path is returned unchanged.
 */
export function ensureLayoutPart({ archive, deck }: OpenedPptx, slide: SlideModel, path: string): string {
  const builtin = builtinLayoutInfos(deck.size, new Set()).find((layout) => layout.path === path);
  if (!builtin) return path;
  const { masterPath } = archive.resolveSlideChain(slide.path);
  const isInstalled = ({ name, path: own }: LayoutInfo) =>
    name === builtin.name && archive.relatedPath(own, "/slideMaster") === masterPath;
  const installed = listSlideLayouts(archive).find(isInstalled);
  if (installed) return installed.path;
  const master = masterPath && archive.readText(masterPath);
  return (master && addLayout(archive, builtinLayoutXml(builtin, statesAllTitles(master)), masterPath)) || path;
}

function builtinLayoutXml({ name, layoutType, placeholders }: LayoutInfo, inheritsStyles: boolean): string {
  const shapes = placeholders.map((slot, index) => {
    const shape = placeholderSpXml(slot, index + 2);
    return inheritsStyles ? shape : withTextStyle(shape, slot, layoutType);
  });
  return layoutPartXml(name, shapes.join(""), { type: layoutType, preserve: 1 });
}

function withTextStyle(shape: string, { type }: LayoutPlaceholder, layoutType: LayoutInfo["layoutType"]): string {
  const { levels, anchor } = TEXT_STYLES[`${layoutType}/${type}`] ?? TEXT_STYLES[type] ?? {};
  const anchored = anchor ? rewriteElement(shape, "a:bodyPr", (bodyPr) => setAttr(bodyPr, "anchor", anchor)) : shape;
  return rewriteElement(anchored, "a:lstStyle", () => xmlTag("a:lstStyle", {}, levels));
}
