/**
 * Reports a slide's layout issues to the panel's model after its changes: it should correct those that it has caused, and
 * leave the rest.
 */
import {
  changedTextIssues,
  collectSlideLayoutIssues,
  diffAuditIssues,
  formatPanelAudit,
  type PaintPage,
} from "../../analysis/index.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";

/** Returns the slide with only the elements' run-time ids, which the page's scripts and selection use. */
export function underRunTimeIds(slide: RenderSlide): RenderSlide {
  const bare = (node: RenderNode): RenderNode => ({
    ...(node.type === "group" ? { ...node, children: node.children.map(bare) } : node),
    durableId: undefined,
    durableAliases: undefined,
  });
  return { ...slide, nodes: slide.nodes.map(bare) };
}

/** The issues that must be mended. The panel's model would repair minor ones as well, and so change a good slide. */
export function panelFindings(slide: RenderSlide, paint?: PaintPage): string[] {
  return collectSlideLayoutIssues(slide, paint).issues.flatMap(({ text, minor }) => (minor ? [] : text));
}

/** Issues are recognised by the elements' durable ids, and reported with the ids that the panel's scripts use. */
export function auditPanelChange(before: RenderSlide, after: RenderSlide, paint?: PaintPage): string {
  const findings = (slide: RenderSlide) => panelFindings(slide, paint);
  const [old, now] = [findings(before), findings(after)];
  const { introduced, worsened, uncompared } = diffAuditIssues(old, now);
  const fresh = new Set([...introduced, ...worsened, ...uncompared.filter((line) => !old.includes(line))]);
  const bare = underRunTimeIds(after);
  const shown = findings(bare);
  const caused = [
    ...shown.filter((_, index) => fresh.has(now[index] ?? "")),
    ...changedTextIssues(underRunTimeIds(before), bare),
  ];
  const earlier = shown.filter((_, index) => !fresh.has(now[index] ?? ""));
  const audit = formatPanelAudit(caused).trimStart();
  if (earlier.length === 0) return audit;
  return [
    caused.length > 0 ? audit : "Your changes caused no layout issues.",
    "Found on the slide before your changes, and to be left alone unless the user asked for the layout to be put right:",
    ...earlier.map((line) => `- ${line}`),
  ].join("\n");
}
