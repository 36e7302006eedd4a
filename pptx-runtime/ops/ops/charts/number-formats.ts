/** Chooses the number formats of a new chart, which separates thousands if the presentation does so elsewhere. */
import { compact, maxOf } from "../../../../shared/index.ts";
import {
  type ChartModel,
  type NewChartContent,
  type NewChartSeries,
  type OpenedPptx,
  paragraphPlainText,
  textBodies,
} from "../../../file/index.ts";

const THOUSAND = 1000;
const MAX_DECIMALS = 2;
const SEPARATED = /(?<![\d,.])\d{1,3}(?:,\d{3})+(?![\d,])/;
const SEPARATING = "#,##0";

type Numbers = Pick<NewChartContent, "kind" | "series">;

export function numberFormatsFor(
  opened: OpenedPptx,
  { kind, series }: Numbers,
): Partial<Pick<NewChartContent, "series" | "valAxis" | "valAxis2">> {
  if (!series.some(hasThousands) || !separatesThousands(opened)) return {};
  const hasOwnAxis = (index: number) => kind === "comboBarLine" && index > 0 && index === series.length - 1;
  const axisOf = (isSecond: boolean) =>
    series.some((one, index) => hasOwnAxis(index) === isSecond && hasThousands(one))
      ? { numFmt: SEPARATING }
      : undefined;
  return compact({
    series: series.map((one) => (hasThousands(one) ? { ...one, numFmt: formatFor(one) } : one)),
    valAxis: kind === "barPercentStacked" ? undefined : axisOf(false),
    valAxis2: axisOf(true),
  });
}

function hasThousands({ values }: Pick<NewChartSeries, "values">): boolean {
  return values.some((value) => Math.abs(value ?? 0) >= THOUSAND);
}

/** All numbers of a series have as many decimals as the most precise one. */
function formatFor({ values }: NewChartSeries): string {
  const decimals = maxOf(
    values.map((value) => String(value ?? 0).split(".")[1]?.length ?? 0),
    0,
  );
  return SEPARATING + (decimals > 0 ? `.${"0".repeat(Math.min(decimals, MAX_DECIMALS))}` : "");
}

/** Whether the other charts separate thousands, or else the texts and tables. */
function separatesThousands({ deck }: OpenedPptx): boolean {
  const elements = deck.slides.flatMap((slide) => slide.elements);
  const charts = elements.flatMap((element) => (element.type === "chart" ? element.chart : []));
  const telling = charts.filter(({ series }) => series.some(hasThousands));
  if (telling.length > 0) return telling.some(hasSeparators);
  const paragraphs = elements.flatMap(textBodies).flatMap((text) => text.paragraphs);
  return paragraphs.some((paragraph) => SEPARATED.test(paragraphPlainText(paragraph)));
}

function hasSeparators({ valAxis, series }: ChartModel): boolean {
  const formats = [valAxis?.numFmt, ...series.flatMap(({ numFmt, labelLook }) => [numFmt, labelLook?.fmt])];
  return formats.some((format) => format?.includes(SEPARATING));
}
