/** The layout audit, which runs all checks on a page. */
import type { RenderSlide } from "../../render/index.ts";
import { pageRect } from "../rectangles.ts";
import { collapsedIssues, outOfBoundsIssues } from "./bounds.ts";
import { topAnchoredFindings } from "./cards.ts";
import { chartFindings } from "./chart-crowding.ts";
import { lowContrastIssues } from "./contrast.ts";
import { coveredTemplateIssues, coveredWordIssues } from "./covered-template.ts";
import { type AuditEntry, collectEntries, isContent, seenBounds } from "./entries.ts";
import { BUCKETS, type LayoutFindings, WARNING_MARK } from "./issue.ts";
import { overDrawingIssues } from "./over-drawings.ts";
import { overlapIssues, panelBiteIssues } from "./overlap.ts";
import type { PaintPage } from "./painted-ground.ts";
import { coveredTextIssues, shapeEscapeIssues } from "./shapes-and-text.ts";
import { strayWordIssues } from "./stray-words.ts";
import { brokenWordIssues, textOverflowIssues } from "./text-overflow.ts";
import { wordIssues } from "./words.ts";

/** "No Style, No Grid": the one built-in table style that looks the same under every theme. */
const THEMELESS_TABLE_STYLE = "{2D5ABB26-0587-4C30-8999-92F81FD0307C}";

/**
 * The issues are grouped, and normal ones come before minor ones. With `paint`, this also finds texts that can't be
 * read on a picture.
 */
export function collectSlideLayoutIssues(slide: RenderSlide, paint?: PaintPage): LayoutFindings {
  const page = pageRect(slide);
  const entries = collectEntries(slide).map(withCoveredBox);
  const content = entries.filter(isContent);
  const topAnchored = topAnchoredFindings(entries);
  const issues = [
    ...topAnchored.issues,
    ...entries.flatMap(collapsedIssues),
    ...entries.flatMap((entry) => outOfBoundsIssues(entry, page)),
    ...wordIssues(slide, entries, page),
    ...entries.flatMap((entry) => textOverflowIssues(entry, content, page)),
    ...entries.flatMap(brokenWordIssues),
    ...overlapIssues(content),
    ...panelBiteIssues(entries),
    ...coveredTextIssues(entries),
    ...strayWordIssues(slide, entries),
    ...coveredTemplateIssues(slide, entries),
    ...coveredWordIssues(slide, entries),
    ...overDrawingIssues(slide, entries),
    ...shapeEscapeIssues(entries),
    ...lowContrastIssues(slide, entries, paint),
    ...entries.flatMap(chartFindings),
  ];
  issues.sort((a, b) => BUCKETS.indexOf(a.bucket) - BUCKETS.indexOf(b.bucket) || Number(a.minor) - Number(b.minor));
  return { issues, warnings: [...entries.flatMap(tableStyleWarnings), ...topAnchored.warnings] };
}

/**
 * An entry with the box that it covers on the page. For a picture or shape that is rotated by 90°, width and height are
 * swapped. Smaller rotations are ignored.
 */
function withCoveredBox(entry: AuditEntry): AuditEntry {
  const { node, text } = entry;
  const isOnItsSide = node.box.rotationDeg % 180 !== 0 && node.box.rotationDeg % 90 === 0;
  return isOnItsSide && !text && node.type !== "group" ? { ...entry, ...seenBounds(entry) } : entry;
}

function tableStyleWarnings({ node, id, groupPath }: AuditEntry): string[] {
  if (node.type !== "table" || groupPath.length > 0 || !node.styleId || node.styleIsCustom) return [];
  if (node.styleId.toUpperCase() === THEMELESS_TABLE_STYLE) return [];
  return [`${WARNING_MARK}Table ${id} uses a theme-dependent built-in table style GUID`];
}
