/** A run's click hyperlink. The relationship behind it is made elsewhere; only the reference is written here. */

import {
  getAttr,
  insertChildBefore,
  ownChildXml,
  RELATIONSHIP_NS,
  removeChildren,
  xmlTag,
} from "../../../../ooxml/index.ts";
import type { RunModel } from "../../model/index.ts";

type RunLink = Pick<RunModel, "hyperlinkRId" | "hyperlinkAction" | "hyperlinkTooltip">;

/** Nothing for a run without a relationship id. */
export function hlinkXml(run: RunLink): string {
  if (!run.hyperlinkRId) return "";
  return xmlTag("a:hlinkClick", {
    "xmlns:r": RELATIONSHIP_NS,
    "r:id": run.hyperlinkRId,
    action: run.hyperlinkAction || undefined,
    tooltip: run.hyperlinkTooltip || undefined,
  });
}

/** Only a changed id rewrites the link of an `a:rPr`, so a jump action, which has none and is not modelled, stays. */
export function patchRunHlink(rPr: string, run: RunLink): string {
  const link = ownChildXml(rPr, ["a:hlinkClick"]) ?? "";
  if ((getAttr(link, "r:id") ?? "") === (run.hyperlinkRId ?? "")) return rPr;
  return insertChildBefore(
    removeChildren(rPr, ["a:hlinkClick"]),
    ["a:hlinkMouseOver", "a:rtl", "a:extLst"],
    hlinkXml(run),
  );
}
