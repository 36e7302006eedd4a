/** Writes the link of a run. Only the reference is written here, and the relationship is created elsewhere. */

import {
  findStartTag,
  getAttr,
  insertChildBefore,
  ownChild,
  ownChildXml,
  RELATIONSHIP_NS,
  removeChildren,
  rewriteChildren,
  setAttr,
  xmlTag,
} from "../../../../ooxml/index.ts";
import type { RunModel } from "../../model/index.ts";

type RunLink = Pick<
  RunModel,
  "hyperlinkRId" | "hyperlinkAction" | "hyperlinkTooltip" | "color" | "colorFollowsTheme" | "colorInherited"
>;

const TEXT_COLOR = "ahyp:hlinkClr";
const TEXT_COLOR_EXTENSION = xmlTag(
  "a:ext",
  { uri: "{A12FA001-AC4F-418D-AE19-62706E023703}" },
  xmlTag(TEXT_COLOR, { "xmlns:ahyp": "http://schemas.microsoft.com/office/drawing/2018/hyperlinkcolor", val: "tx" }),
);

/** The XML of a run's link. Empty for a run without a relationship id. */
export function hlinkXml(run: RunLink): string {
  if (!run.hyperlinkRId) return "";
  const link = xmlTag("a:hlinkClick", {
    "xmlns:r": RELATIONSHIP_NS,
    "r:id": run.hyperlinkRId,
    action: run.hyperlinkAction || undefined,
    tooltip: run.hyperlinkTooltip || undefined,
  });
  return run.color && !run.colorInherited ? inTextColor(link) : link;
}

/** Marks a link as having the colour of its text. Otherwise, it would have the theme's colour for links. */
function inTextColor(link: string): string {
  const stated = findStartTag(link, TEXT_COLOR);
  if (stated) return setAttr(link, "val", "tx", stated.start);
  const withList = ownChild(link, ["a:extLst"]) ? link : insertChildBefore(link, [], "<a:extLst/>");
  return rewriteChildren(withList, ["a:extLst"], (list) => insertChildBefore(list, [], TEXT_COLOR_EXTENSION));
}

/**
 * Changes the link of an `a:rPr` if its id has changed. Links without a relationship aren't in the model, and so are
 * kept.
 */
export function patchRunHlink(rPr: string, run: RunLink): string {
  const link = ownChildXml(rPr, ["a:hlinkClick"]) ?? "";
  if ((getAttr(link, "r:id") ?? "") === (run.hyperlinkRId ?? "")) {
    return run.color && !run.colorFollowsTheme ? rewriteChildren(rPr, ["a:hlinkClick"], inTextColor) : rPr;
  }
  return insertChildBefore(
    removeChildren(rPr, ["a:hlinkClick"]),
    ["a:hlinkMouseOver", "a:rtl", "a:extLst"],
    hlinkXml(run),
  );
}
