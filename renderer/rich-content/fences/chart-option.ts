/** Parses the options of a chart as data, without running any code. */
import { isRecord, mapValues } from "../../../shared/index.ts";

const ESCAPES: Readonly<Record<string, string>> = { n: "\n", r: "\r", t: "\t", b: "\b", f: "\f" };
const PIECE =
  /"(?:[^"\\]|\\[\s\S])*"|'(?:[^'\\]|\\[\s\S])*'|\/\/.*|-?\d[\d.]*(?:e[+-]?\d+)?|[\p{L}_$][\p{L}\d_$]*(\s*:)?|,(?=\s*[}\]])|["'`(]/giu;

function readString(quoted: string): string {
  return quoted.slice(1, -1).replace(/\\(u[\da-fA-F]{4}|[\s\S])/g, (_, escaped: string) => {
    if (escaped === "u") throw new Error("echarts option escape is open");
    return escaped.length > 1
      ? String.fromCharCode(Number.parseInt(escaped.slice(1), 16))
      : (ESCAPES[escaped] ?? escaped);
  });
}

/** Converts an object literal to JSON. Throws an error if it contains code. */
export function parseChartOptionData(text: string): string {
  return text.replace(PIECE, (piece, colon?: string) => {
    if (piece === "," || piece.startsWith("//")) return "";
    if (/^["']./s.test(piece)) return JSON.stringify(readString(piece));
    if (colon) return `${JSON.stringify(piece.slice(0, -colon.length))}:`;
    if (/^(-?\d|(true|false|null)$)/.test(piece)) return piece;
    throw new Error("echarts option is not data");
  });
}

/** Options with which texts could become HTML or open windows, such as links and the data view of the toolbox. */
const DROPPED = ["link", "sublink", "toolbox", "extraCssText", "__proto__"];

function defuse(value: unknown, key = ""): unknown {
  if (Array.isArray(value)) return value.map((item) => defuse(item, key));
  if (!isRecord(value)) return value;
  const kept = mapValues(Object.fromEntries(Object.entries(value).filter(([name]) => !DROPPED.includes(name))), defuse);
  return key === "tooltip" ? { ...kept, ...plainTooltip(kept) } : kept;
}

/** Renders tooltips on the canvas, so that their texts never become HTML. */
function plainTooltip({ formatter }: Record<string, unknown> = {}) {
  const plain = typeof formatter === "string" && { formatter: formatter.replace(/<br\s*\/?>/gi, "\n") };
  return { ...plain, renderMode: "richText", confine: true };
}

/**
 * Adds a legend if there are several series. If the option has margins of its own, there is only room for it at the
 * top.
 */
function legendFor({ series, title, grid }: Record<string, unknown>) {
  const named = [series].flat().filter((one) => isRecord(one) && typeof one.name === "string" && one.name !== "");
  if (named.length < 2) return undefined;
  return { type: "scroll", ...(grid === undefined ? { bottom: 8 } : { top: title ? 30 : 4 }) };
}

/** The complete option, or undefined if the text isn't valid data. */
export function readChartOption(source: string): Record<string, unknown> | undefined {
  try {
    const given = defuse(JSON.parse(parseChartOptionData(source)));
    if (!isRecord(given)) return undefined;
    const legend = legendFor(given);
    const option = legend ? { legend, ...given } : given;
    const hasTooltip = [option.tooltip].flat().every(isRecord);
    // The library's default margins are too large for a chart of this height.
    const grid = { left: 56, right: 32, top: option.title ? 64 : 36, bottom: option.legend ? 64 : 36 };
    return {
      backgroundColor: "transparent",
      ...(option.xAxis !== undefined && { grid }),
      ...option,
      tooltip: hasTooltip ? option.tooltip : plainTooltip(),
    };
  } catch {
    return undefined;
  }
}
