/** Which kinds of chart suit a block of cells, the best first. */
import { sumOf } from "../../../../shared/index.ts";
import type { CellScalar } from "../../../../shared/workbook/index.ts";
import { type ChartKind, type DetectedChartData, detectChartSeries, OTHER_SCALE } from "../../drawings/index.ts";
import { numbersIn } from "./gaps.ts";

type ChartReason = "correlation" | "time" | "proportion" | "mixedScales" | "longLabels" | "manyPoints" | "comparison";

interface ChartRecommendation {
  readonly kind: ChartKind;
  readonly reason: ChartReason;
}

export interface RecommendedCharts {
  readonly parsed: DetectedChartData;
  readonly items: readonly ChartRecommendation[];
}

const MAX_CHARTS = 5;

const MONTHS: ReadonlySet<string> = new Set([
  ..."january february march april may june july august september october november december".split(" "),
  ..."jan feb mar apr jun jul aug sep sept oct nov dec".split(" "),
  ..."一 二 三 四 五 六 七 八 九 十 十一 十二 正 冬 腊".split(" "),
]);

function isDateLike(text: string): boolean {
  const name = text.toLowerCase().replace(/[.月]$/, "");
  return (
    MONTHS.has(name) ||
    /^\d{1,2}月$/.test(text) ||
    /^q[1-4]$/i.test(text) ||
    (/[-/年]/.test(text) &&
      !Number.isNaN(
        Date.parse(
          text
            .replace(/[年月]/g, "-")
            .replace(/日|-$/g, "")
            .replace(/-$/, ""),
        ),
      ))
  );
}

function yearOf(text: string): number | undefined {
  const year = Number(text);
  return Number.isInteger(year) && year >= 1900 && year <= 2200 ? year : undefined;
}

export function isTimeLikeCategories(categories: readonly string[]): boolean {
  if (categories.length < 3) return false;
  const texts = categories.map((category) => category.trim());
  if (texts.some((text) => text === "")) return false;
  if (texts.every(isDateLike)) return true;
  const years = texts.map(yearOf);
  return years.every((year, at) => year !== undefined && (at === 0 || year > (years[at - 1] ?? year)));
}

/** If there is no column of texts, rising numbers such as years are used as categories. */
function hasNumericCategories(
  values: readonly (readonly (CellScalar | undefined)[])[],
  parsed: DetectedChartData,
): boolean {
  if (parsed.hasCategoryColumn || parsed.series.length < 2) return false;
  const again = detectChartSeries(values, { numericCategoryColumn: true, byRow: parsed.byRow });
  return again !== undefined && isTimeLikeCategories(again.categories);
}

export function recommendCharts(
  values: readonly (readonly (CellScalar | undefined)[])[],
): RecommendedCharts | undefined {
  const first = detectChartSeries(values);
  if (!first) return undefined;
  const parsed = hasNumericCategories(values, first)
    ? (detectChartSeries(values, { numericCategoryColumn: true }) ?? first)
    : first;
  const { categories, series, hasCategoryColumn } = parsed;
  const [n, r] = [categories.length, series.length];
  if (r === 0 || n === 0) return undefined;
  const isTime = hasCategoryColumn && isTimeLikeCategories(categories);
  const numbers = series.map(({ values: points }) => numbersIn(points));
  const isNonNegative = numbers.flat().every((value) => value >= 0);
  const hasLongLabels = hasCategoryColumn && sumOf(categories.map((text) => text.length)) / n > 12;
  const peaks = numbers.map((one) => one.reduce((most, value) => Math.max(most, Math.abs(value)), 0));
  const [a = 0, b = 0] = peaks;
  const isMixed = r === 2 && a > 0 && b > 0 && (a / b > OTHER_SCALE || b / a > OTHER_SCALE);

  const found = new Map<ChartKind, ChartReason>();
  const suggest = (condition: boolean, reason: ChartReason, ...kinds: readonly ChartKind[]) => {
    if (condition) for (const kind of kinds) if (!found.has(kind)) found.set(kind, reason);
  };
  suggest(!hasCategoryColumn && r >= 2 && n >= 5, "correlation", "scatter");
  suggest(isTime, "time", "line");
  suggest(isTime && r > 1 && isNonNegative, "time", "area");
  suggest(isTime && n <= 12, "time", "column");
  suggest(r === 1 && n >= 2 && n <= 8 && isNonNegative, "proportion", "pie", "doughnut");
  suggest(isMixed, "mixedScales", "combo");
  suggest(hasLongLabels, "longLabels", "bar");
  suggest(n > 20 || r >= 4, "manyPoints", "line");
  suggest(true, "comparison", "column", "bar");
  suggest(!isTime && n >= 3 && n <= 8 && r >= 2 && r <= 3, "comparison", "radar");
  suggest(true, "comparison", "line");
  return { parsed, items: [...found].slice(0, MAX_CHARTS).map(([kind, reason]) => ({ kind, reason })) };
}
