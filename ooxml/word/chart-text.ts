import { format } from "numfmt";
import { orElse } from "../../shared/index.ts";
import type { XmlElement } from "../xml/index.ts";

const MAX_POINTS = 200;

/** Describes a chart with its title, and the names and values of its series: "chart: 收入; 华东: 一月 12, 二月 15". */
export function chartText(root: XmlElement | undefined): string {
  const chart = root?.at("c:chartSpace", "c:chart");
  const title = wordsOf(chart?.child("c:title"), "a:t").join("");
  const series = (chart?.child("c:plotArea")?.children ?? []).flatMap((plot) => plot.all("c:ser")).map(seriesText);
  return [title ? `chart: ${title}` : "chart", ...series].join("; ");
}

function seriesText(series: XmlElement): string {
  const name = wordsOf(series.child("c:tx"), "c:v").join(" ");
  const labels = points(series.child("c:cat") ?? series.child("c:xVal"));
  const values = points(series.child("c:val") ?? series.child("c:yVal"));
  const told = [...values].slice(0, MAX_POINTS).map(([at, value]) => [labels.get(at), value].filter(Boolean).join(" "));
  return `${name && `${name}: `}${told.join(", ")}${values.size > MAX_POINTS ? ", …" : ""}`;
}

/** The cached values of the cells that a chart shows, by their index. */
function points(source: XmlElement | undefined): Map<string, string> {
  const kept = source?.children[0];
  const cache =
    kept?.child("c:numCache") ?? kept?.child("c:strCache") ?? kept?.at("c:multiLvlStrCache", "c:lvl") ?? kept;
  const pattern = cache?.child("c:formatCode")?.text ?? "General";
  return new Map(
    cache?.all("c:pt").map((point) => {
      const text = point.child("c:v")?.text ?? "";
      const isNumber = cache.name.startsWith("c:num") && text !== "" && Number.isFinite(Number(text));
      return [point.attr("idx") ?? "", isNumber ? orElse(() => format(pattern, Number(text)), text) : text];
    }),
  );
}

/** The texts of all descendants with this name. */
export function wordsOf(element: XmlElement | undefined, name: string): string[] {
  if (element?.name === name) return [element.text];
  return (element?.children ?? []).flatMap((child) => wordsOf(child, name));
}
