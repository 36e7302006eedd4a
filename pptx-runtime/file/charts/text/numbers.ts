/** Finds the values of a chart's series in its part, and changes them. */
import { xmlTag } from "../../../../ooxml/index.ts";
import { ChartError } from "../errors.ts";
import type { SpanPatch } from "./span-patches.ts";
import type { XmlSpanNode } from "./span-tree.ts";
import type { WorkbookNumberEdit } from "./workbook-patch.ts";

export interface ChartNumberEdit {
  /** The series' `c:idx`, not its position. */
  readonly seriesIndex: number;
  readonly pointIndex: number;
  /** Null leaves a gap. */
  readonly value: number | null;
}

/** Plans the changes of numbers in the chart part, and in the cells from which its values were copied. */
export function planNumbers(
  root: XmlSpanNode,
  edits: readonly ChartNumberEdit[],
): { readonly patches: SpanPatch[]; readonly cells: WorkbookNumberEdit[] } {
  const planned = edits.map((edit) => {
    const [series, another] = root
      .descendants("c:ser")
      .filter((candidate) => candidate.child("c:idx")?.attr("val") === String(edit.seriesIndex));
    const source = series?.child("c:val") ?? series?.child("c:yVal");
    const reference = source?.child("c:numRef");
    const cache = reference?.child("c:numCache") ?? source?.child("c:numLit");
    if (another || !cache || cache.closeStart === cache.end) {
      throw new ChartError("CHART_TEXT_REFUSED", `The values of chart series ${edit.seriesIndex} can't be found.`);
    }
    const formula = reference?.child("c:f")?.content;
    const cell = formula ? [{ formula, index: edit.pointIndex, value: edit.value, pointCount: pointCount(cache) }] : [];
    return { patches: pointPatch(cache, edit), cell };
  });
  return { patches: planned.flatMap(({ patches }) => patches), cells: planned.flatMap(({ cell }) => cell) };
}

export function pointCount(cache: XmlSpanNode): number {
  return Number(cache.child("c:ptCount")?.attr("val") ?? cache.all("c:pt").length);
}

function pointPatch(cache: XmlSpanNode, { pointIndex, value }: ChartNumberEdit): SpanPatch[] {
  const points = cache.all("c:pt");
  const indexOf = (point: XmlSpanNode) => Number(point.attr("idx"));
  const point = points.find((candidate) => indexOf(candidate) === pointIndex);
  if (value === null) return point ? [{ start: point.start, end: point.end, text: "" }] : [];
  const held = point?.child("c:v");
  if (held && held.closeStart < held.end) {
    return [{ start: held.openEnd, end: held.closeStart, text: String(value) }];
  }
  const { prefix } = cache;
  const text = xmlTag(`${prefix}pt`, { idx: pointIndex }, xmlTag(`${prefix}v`, {}, String(value)));
  if (point) return [{ start: point.start, end: point.end, text }];
  const next = points.find((candidate) => indexOf(candidate) > pointIndex) ?? cache.child("c:extLst");
  const start = next?.start ?? cache.closeStart;
  return [{ start, end: start, text }];
}
