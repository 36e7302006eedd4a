/** Finds the texts of a classic chart part. */
import { getOrCreate } from "../../../../shared/index.ts";
import { joinedContent, type XmlSpanNode } from "./span-tree.ts";
import { type ChartTextTarget, chartTextKey } from "./targets.ts";

export interface LocatedChartText {
  readonly target: ChartTextTarget;
  /** The text, which is never empty. */
  readonly text: string;
  /** The elements that hold each line of the text; only a rich text has more than one line. */
  readonly lines: readonly (readonly XmlSpanNode[])[];
  readonly isRich?: true;
  /** The worksheet cell from which the text was copied: a position in the range to which a formula refers. */
  readonly cell?: { readonly formula: string; readonly index: number };
  readonly readOnlyReason?: string;
}

const AXES = new Set(["c:catAx", "c:valAx", "c:dateAx", "c:serAx"]);
const UNSUPPORTED_RICH_TEXT = "Chart rich text with explicit soft breaks or CDATA is not yet supported.";
const AMBIGUOUS = "Ambiguous chart field indexes; preserve this item and report it.";

/** Finds the title, the axis titles, the texts of each series, and then the labels that belong to whole plots. */
export function locate(root: XmlSpanNode): LocatedChartText[] {
  const chart = root.child("c:chartSpace")?.child("c:chart");
  const plotArea = chart?.child("c:plotArea");
  const plotChildren = plotArea?.children ?? [];
  return markAmbiguous([
    ...ownText(chart?.child("c:title"), { field: "title" }),
    ...plotChildren.filter(({ name }) => AXES.has(name)).flatMap(axisTitle),
    ...(plotArea?.descendants("c:ser") ?? []).flatMap(seriesTexts),
    ...dataLabels(plotChildren.flatMap((plot) => plot.all("c:dLbls")).flatMap((labels) => labels.all("c:dLbl"))),
  ]);
}

function axisTitle(axis: XmlSpanNode): LocatedChartText[] {
  const axisId = axis.child("c:axId")?.attr("val");
  return axisId ? ownText(axis.child("c:title"), { field: "axisTitle", axisId }) : [];
}

function seriesTexts(series: XmlSpanNode): LocatedChartText[] {
  const seriesIndex = indexOf(series);
  if (seriesIndex === undefined) return [];
  const categories = series.all("c:cat").filter((cat) => cat.child("c:strRef") ?? cat.child("c:strLit"));
  return [
    ...ownText(series, { field: "seriesName", seriesIndex }),
    ...categories.flatMap((cat) => cachedPoints(cat, cat.descendants("c:f")[0], { field: "category", seriesIndex })),
    ...dataLabels(series.descendants("c:dLbl"), { seriesIndex }),
    ...series
      .descendants("c15:datalabelsRange")
      .flatMap((range) => cachedPoints(range, range.child("c15:f"), { field: "pointLabel", seriesIndex })),
  ];
}

function dataLabels(labels: readonly XmlSpanNode[], owner: { seriesIndex?: number } = {}): LocatedChartText[] {
  return labels.flatMap((label) => {
    const pointIndex = indexOf(label);
    return pointIndex === undefined ? [] : ownText(label, { field: "dataLabel", ...owner, pointIndex });
  });
}

function cachedPoints(source: XmlSpanNode, formula: XmlSpanNode | undefined, of: ChartTextTarget): LocatedChartText[] {
  return source.descendants("c:pt").flatMap((point) => {
    const pointIndex = validIndex(point.attr("idx"));
    if (pointIndex === undefined) return [];
    return unstyledText({ ...of, pointIndex }, point.all("c:v").slice(0, 1), formula, pointIndex);
  });
}

/** An element's `c:tx`: a rich text, the cached copy of a cell, or a literal. */
function ownText(owner: XmlSpanNode | undefined, target: ChartTextTarget): LocatedChartText[] {
  const text = owner?.child("c:tx");
  if (!text) return [];
  const rich = text.child("c:rich");
  if (rich) return richText(target, rich);
  const reference = text.child("c:strRef");
  if (!reference) return unstyledText(target, text.all("c:v"));
  const value = reference
    .descendants("c:pt")
    .find((point) => point.attr("idx") === "0")
    ?.child("c:v");
  return value ? unstyledText(target, [value], reference.child("c:f")) : [];
}

function unstyledText(
  target: ChartTextTarget,
  nodes: XmlSpanNode[],
  formula?: XmlSpanNode,
  index = 0,
): LocatedChartText[] {
  const text = joinedContent(nodes);
  const source = formula?.content ? { cell: { formula: formula.content, index } } : {};
  return text ? [{ target, text, lines: [nodes], ...source }] : [];
}

function richText(target: ChartTextTarget, rich: XmlSpanNode): LocatedChartText[] {
  const runs = rich.descendants("a:t");
  if (!joinedContent(runs)) return [];
  const lines = rich.all("a:p").map((paragraph) => paragraph.descendants("a:t"));
  const isUnsupported = rich.descendants("a:br").length > 0 || runs.some((run) => run.innerXml.includes("<"));
  const restriction = isUnsupported ? { readOnlyReason: UNSUPPORTED_RICH_TEXT } : {};
  return [{ target, text: lines.map(joinedContent).join("\n"), lines, isRich: true, ...restriction }];
}

function indexOf(owner: XmlSpanNode): number | undefined {
  return validIndex(owner.child("c:idx")?.attr("val"));
}

function validIndex(text: string | undefined): number | undefined {
  const index = text?.trim() ? Number(text) : -1;
  return Number.isSafeInteger(index) && index >= 0 ? index : undefined;
}

function markAmbiguous(texts: readonly LocatedChartText[]): LocatedChartText[] {
  const byKey = groupTexts(texts, ({ target }) => chartTextKey(target));
  return texts.map((text) =>
    byKey.get(chartTextKey(text.target))?.length === 1 ? text : { ...text, readOnlyReason: AMBIGUOUS },
  );
}

export function groupTexts(
  texts: readonly LocatedChartText[],
  keyOf: (text: LocatedChartText) => string,
): Map<string, LocatedChartText[]> {
  const groups = new Map<string, LocatedChartText[]>();
  for (const text of texts) getOrCreate(groups, keyOf(text), () => []).push(text);
  return groups;
}
