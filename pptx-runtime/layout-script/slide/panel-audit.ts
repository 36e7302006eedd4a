/**
 * Reports a slide's layout issues to the panel's model after a change: it should correct those that it has caused, and
 * leave the rest.
 */
import {
  collectSlideLayoutIssues,
  depthFirst,
  diffAuditIssues,
  formatPanelAudit,
  lastingIds,
} from "../../analysis/index.ts";
import type { RenderSlide } from "../../render/index.ts";

/** The lasting ids of all nodes. With these excluded, every node is named by its run-time id. */
export function allLastingIds({ nodes }: RenderSlide): Set<string> {
  return new Set(depthFirst(nodes).flatMap(lastingIds));
}

/** Issues are recognised by the elements' durable ids, and reported with the ids that the panel's scripts use. */
export function auditPanelChange(before: RenderSlide, after: RenderSlide): string {
  const findings = (slide: RenderSlide, collided?: ReadonlySet<string>) =>
    collectSlideLayoutIssues(slide, collided).issues.map(({ text }) => text);
  const [old, now] = [findings(before), findings(after)];
  const { introduced, worsened, uncompared } = diffAuditIssues(old, now);
  const fresh = new Set([...introduced, ...worsened, ...uncompared.filter((line) => !old.includes(line))]);
  const shown = findings(after, allLastingIds(after));
  const caused = shown.filter((_, index) => fresh.has(now[index] ?? ""));
  const earlier = shown.filter((_, index) => !fresh.has(now[index] ?? ""));
  const audit = formatPanelAudit(caused).trimStart();
  if (earlier.length === 0) return audit;
  return [
    caused.length > 0 ? audit : "This change caused no layout issues.",
    "Found on the slide before it, and to be left alone unless the user asked for the layout to be put right:",
    ...earlier.map((line) => `- ${line}`),
  ].join("\n");
}
