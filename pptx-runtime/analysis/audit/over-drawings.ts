/** Finds elements that lie across the drawings of a template: its pictures, and the outlines of designed templates. */
import type { PxRect, RenderNode, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { areaOf, pageRect, unionRect } from "../rectangles.ts";
import { drawnShare } from "../style/template-art.ts";
import type { AuditEntry } from "./entries.ts";
import { type AuditIssue, normalIssue } from "./issue.ts";
import { opaqueColor } from "./paint.ts";

/**
 * The overlap of an element with a drawing, relative to the element. With less, it only touches the drawing, and with
 * more, it was placed on it intentionally.
 */
const ACROSS = { least: 0.12, most: 0.9 };
/** The maximum size of badges and labels, relative to the page. They are ignored. */
const SMALL = 0.004;
const OPAQUE_MEDIA = ["picture", "table", "chart"];

export function overDrawingIssues(slide: RenderSlide, entries: readonly AuditEntry[]): AuditIssue[] {
  if (!slide.nodes.some((node) => node.decoration && isDrawing(node))) return [];
  return entries.flatMap((entry) => {
    const place = entry.isBackground ? undefined : placeOf(entry);
    if (!place || areaOf(place) < SMALL * areaOf(pageRect(slide))) return [];
    const share = drawnShare(slide, place, isDrawing);
    if (share < ACROSS.least || share > ACROSS.most) return [];
    const percent = Math.round(100 * share);
    return normalIssue("overlap", `Covered: ${entry.label} lies with ${percent}% of it on the template's own drawing`);
  });
}

function isDrawing(node: RenderNode): boolean {
  return (
    node.type === "picture" || node.type === "group" || (isShapeNode(node) && Boolean(node.pathData) && !node.line)
  );
}

/** The visible area of an element. For text without an opaque background, this is the area of its words. */
function placeOf({ node, shape, textRuns, x, y, w, h }: AuditEntry): PxRect | undefined {
  const isOpaque = OPAQUE_MEDIA.includes(node.type) || (shape && opaqueColor(shape.fill) !== undefined);
  return isOpaque ? { x, y, w, h } : unionRect(textRuns);
}
