/**
 * Adds and removes a chart's categories and series in place: in its part, whose formats stay, and in the cells behind
 * it. New ones get the format of their neighbours.
 */
import { parseDate, parseValue } from "numfmt";
import { escapeXmlText, xmlTag } from "../../../../ooxml/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { type CellLine, cellAddress } from "../text/formula-cell.ts";
import { type ChartPartPlan, planData } from "../text/plan-edit.ts";
import { patchXml, type SpanPatch } from "../text/span-patches.ts";
import { spans, type XmlSpanNode } from "../text/span-tree.ts";
import { ONLY_CLASSIC_CHARTS } from "../text/targets.ts";
import { type CellContents, rewriteCells } from "./cells.ts";
import { freshColor, isRoundPlot, usedColors } from "./colors.ts";
import { removing, spanOf } from "./elements.ts";
import type { ChartReshape } from "./grid.ts";
import { type Content, type DataSource, readSources, refused, type SeriesSources } from "./sources.ts";

/** A series after the change, which is based on the format of an old one. */
interface PlannedSeries {
  readonly model: SeriesSources;
  readonly isNew: boolean;
  readonly name: Content;
  readonly values: readonly Content[];
  /** The offset in rows or columns of a source's cells from those of its model. */
  readonly shift: number;
}

const OF_ONE_SERIES = ["c:trendline", "c:extLst"];

/** Plans the change without storing anything. Throws if the chart's data can't be changed in place. */
export function planChartReshape(archive: PackageArchive, chartPath: string, change: ChartReshape): ChartPartPlan {
  const xml = archive.readText(chartPath);
  if (!xml) throw refused(ONLY_CLASSIC_CHARTS);
  if (change.categories.length === 0) throw refused("A chart without categories can't be read again.");
  const root = spans(xml);
  const old = readSources(root);
  const isAcross = directionOf(old);
  const planned = planSeries(old, change, isAcross);
  const shared = old.find(({ categories }) => categories)?.categories;
  const isShared = old.every((series) => !series.categories || isEqual(series.categories.points, shared?.points ?? []));
  if (!isShared) throw refused("Each series of the chart has categories of its own.");
  const categories = shared ? newCategories(shared, change) : [];
  if (!shared && change.categories.some(({ text }) => text))
    throw refused("The chart has no names for its categories.");

  const patches = [...seriesPatches(old, planned, categories, change, isAcross), ...legendPatches(root, old, change)];
  const before = contentsOf(old.map(unchanged), shared?.points ?? [], isAcross);
  const after = contentsOf(planned, categories, isAcross);
  const [sheet, another] = new Set(
    old.flatMap(({ name, categories, values }) =>
      [name, categories, values].flatMap((source) => source?.cells?.sheet ?? []),
    ),
  );
  if (another !== undefined) throw refused("The chart's data lies on several sheets.");
  const update = sheet === undefined ? undefined : (book: Uint8Array) => rewriteCells(book, sheet, before, after);
  return planData(archive, chartPath, root, patches, update, true);
}

function unchanged(model: SeriesSources): PlannedSeries {
  return { model, isNew: false, name: model.name?.points[0], values: model.values.points, shift: 0 };
}

/** Tells whether the series are in rows. A single value has no direction, but its name is in the cell before it. */
function directionOf(series: readonly SeriesSources[]): boolean {
  const lines = series.flatMap(({ values, categories }) => [values.cells, categories?.cells]);
  const [known] = lines.flatMap((line) => line?.isAcross ?? []);
  const [first] = series;
  return known ?? (first?.name?.cells !== undefined && first.name.cells.row === first.values.cells?.row);
}

function planSeries(old: readonly SeriesSources[], change: ChartReshape, isAcross: boolean): PlannedSeries[] {
  const kept = change.series.flatMap(({ from }) =>
    from === undefined ? [] : [old.findIndex((s) => s.index === from)],
  );
  const isInOrder = kept.every((position, at) => position >= 0 && position > (kept[at - 1] ?? -1));
  if (!isInOrder || kept.length === 0) throw refused("The series of the chart can't be told apart.");
  const isSame = kept.length === old.length && change.series.length === old.length;
  if (!isSame) requireBlock(old, isAcross);

  return change.series.map(({ from, text, values }, at) => {
    const before = change.series.slice(0, at).findLast((other) => other.from !== undefined);
    const modelIndex = from ?? before?.from ?? old[kept[0] ?? 0]?.index;
    const position = old.findIndex(({ index }) => index === modelIndex);
    const model = old[position];
    if (!model) throw refused("The series of the chart can't be told apart.");
    return {
      model,
      isNew: from === undefined,
      name: text ?? model.name?.points[0],
      values: change.categories.map((category, point) => {
        const value = values[point];
        if (value !== undefined) return value === null ? undefined : String(value);
        return category.from === undefined ? undefined : model.values.points[category.from];
      }),
      shift: at - position,
    };
  });
}

/** Checks that the data is one block: each series' cells must follow those of the previous one. */
function requireBlock(series: readonly SeriesSources[], isAcross: boolean): void {
  const [first] = series;
  const follows = (line: CellLine | undefined, start: CellLine | undefined, by: number) =>
    line === undefined || start === undefined
      ? line === start
      : line.sheet === start.sheet &&
        line.column - start.column === (isAcross ? 0 : by) &&
        line.row - start.row === (isAcross ? by : 0);
  const orders = series.map(({ node }) => Number(node.child("c:order")?.attr("val")));
  const isBlock = series.every(
    ({ name, values }, by) =>
      follows(values.cells, first?.values.cells, by) &&
      follows(name?.cells, first?.name?.cells, by) &&
      (by === 0 || (orders[by] ?? 0) > (orders[by - 1] ?? 0)),
  );
  if (!isBlock) throw refused("The series of the chart don't lie side by side in its workbook.");
}

function newCategories({ points, isNumeric }: DataSource, change: ChartReshape): Content[] {
  return change.categories.map(({ from, text }) => {
    if (text === undefined) return from === undefined ? undefined : points[from];
    if (!isNumeric) return text;
    const value = text === "" ? undefined : (parseDate(text) ?? parseValue(text))?.value;
    if (text !== "" && typeof value !== "number") throw refused(`"${text}" is no number, as the other categories are.`);
    return value === undefined ? undefined : String(value);
  });
}

function seriesPatches(
  old: readonly SeriesSources[],
  planned: readonly PlannedSeries[],
  categories: readonly Content[],
  change: ChartReshape,
  isAcross: boolean,
): SpanPatch[] {
  const texts = new Map<SeriesSources, string[]>(old.map((series) => [series, []]));
  const colors = new Set(old.flatMap(({ node, plot }) => [...usedColors([node], plot)]));
  const highest = Math.max(...old.map(({ index }) => index));
  let added = 0;
  const isReordered = planned.length !== old.length || planned.some(({ isNew }) => isNew);
  for (const [position, series] of planned.entries()) {
    const { model, isNew } = series;
    const { node } = model;
    const sources = [
      ...sourcePatches(model.values, series.values, series.shift, isAcross),
      ...(model.categories ? sourcePatches(model.categories, categories, 0, isAcross) : []),
      ...namePatches(series, isAcross),
      ...(isReordered ? valPatch(node.child("c:order"), position) : []),
    ];
    const looks = isNew ? newSeriesPatches(model, highest + ++added, colors) : pointPatches(model, change);
    texts.get(model)?.push(patchXml(node.xml, [...sources, ...looks], spanOf(node)));
  }
  const emptied = old.some(({ plot }) => old.every((s) => s.plot !== plot || texts.get(s)?.length === 0));
  if (emptied) throw refused("The chart would lose one of its plots.");
  return [...texts].map(([{ node }, parts]) => ({ ...spanOf(node), text: parts.join("") }));
}

function isEqual(contents: readonly Content[], others: readonly Content[]): boolean {
  return contents.length === others.length && contents.every((text, at) => text === others[at]);
}

function valPatch(node: XmlSpanNode | undefined, val: number): SpanPatch[] {
  return node ? [{ ...spanOf(node), text: xmlTag(node.element.name, { val }) }] : [];
}

function sourcePatches(
  { cache, held, formula, cells, points }: DataSource,
  contents: readonly Content[],
  shift: number,
  isAcross: boolean,
): SpanPatch[] {
  if (shift === 0 && isEqual(contents, points)) return [];
  const { prefix } = cache;
  const places = held.all("c:pt");
  const start = places[0]?.start ?? held.openEnd;
  const pointXml = (text: Content, idx: number) =>
    text === undefined ? "" : xmlTag(`${prefix}pt`, { idx }, `<${prefix}v>${escapeXmlText(text)}</${prefix}v>`);
  const rewritten = [
    ...valPatch(cache.child("c:ptCount"), contents.length),
    { start, end: places.at(-1)?.end ?? start, text: contents.map(pointXml).join("") },
  ];
  if (!formula || !cells) return rewritten;
  // The sheet's name is kept as written. Some names need quotes, such as Q1, which could be a cell.
  const sheet = formula.content.slice(0, formula.content.lastIndexOf("!") + 1);
  const range = rangeOf({ ...shifted(cells, shift, isAcross), length: contents.length }, isAcross);
  const text = escapeXmlText(sheet + range);
  return [...rewritten, { start: formula.openEnd, end: formula.closeStart, text }];
}

function namePatches({ model, name, isNew, shift }: PlannedSeries, isAcross: boolean): SpanPatch[] {
  if (model.name) return sourcePatches(model.name, [name ?? ""], shift, isAcross);
  const text = model.node.child("c:tx")?.child("c:v");
  const isSame = !isNew && name === undefined;
  if (isSame || text?.content === name) return [];
  if (text) return [{ start: text.openEnd, end: text.closeStart, text: escapeXmlText(name ?? "") }];
  if (!name) return [];
  const { prefix } = model.node;
  const after = model.node.child("c:order") ?? model.node.child("c:idx");
  const written = `<${prefix}tx><${prefix}v>${escapeXmlText(name)}</${prefix}v></${prefix}tx>`;
  return after ? [{ start: after.end, end: after.end, text: written }] : [];
}

/**
 * Patches for single points, which keep their formats and labels. A new slice gets those of the previous one. So does a
 * new bar if all bars look alike, since some programs write the format of a series at each of its points.
 */
function pointPatches({ node, plot, values }: SeriesSources, { categories }: ChartReshape): SpanPatch[] {
  const points = node.all("c:dPt");
  const marks = [...points, ...node.all("c:dLbls").flatMap((labels) => labels.all("c:dLbl"))];
  const positionOf = (mark: XmlSpanNode) => Number(mark.child("c:idx")?.attr("val"));
  const moved = marks.flatMap((mark) => {
    const position = categories.findIndex(({ from }) => from === positionOf(mark));
    if (position < 0) return removing(mark);
    return position === positionOf(mark) ? [] : valPatch(mark.child("c:idx"), position);
  });
  const isRound = isRoundPlot(plot);
  const looks = new Set(
    points.map((point) => patchXml(point.xml, without(point, ["c:idx", "c:extLst"]), spanOf(point))),
  );
  const areAlike = looks.size === 1 && points.length > 1 && points.length === values.points.length;
  if (points.length === 0 || !(isRound || areAlike)) return moved;

  const last = points.at(-1);
  const colors = usedColors(points);
  const added = categories.flatMap(({ from }, position) => {
    if (from !== undefined || !last) return [];
    const before = categories.slice(0, position).findLast((other) => other.from !== undefined)?.from;
    const model = points.find((point) => positionOf(point) === before) ?? last;
    const patches = [...valPatch(model.child("c:idx"), position), ...without(model, ["c:extLst"])];
    const text = patchXml(model.xml, [...patches, ...(isRound ? freshColor(model, colors) : [])], spanOf(model));
    return [{ start: last.end, end: last.end, text }];
  });
  return [...moved, ...added];
}

function newSeriesPatches(model: SeriesSources, index: number, colors: Set<string>): SpanPatch[] {
  const { node, plot } = model;
  const common = [
    ...valPatch(node.child("c:idx"), index),
    ...[model.name, model.values].flatMap((source) => ownWordPatch(source, index)),
    ...node.all("c:dLbls").flatMap((own) => without(own, ["c:dLbl"])),
  ];
  // The rings of a doughnut repeat the colours of its points.
  if (isRoundPlot(plot)) return [...without(node, OF_ONE_SERIES), ...common];
  return [...without(node, [...OF_ONE_SERIES, "c:dPt"]), ...common, ...freshColor(node, colors, plot)];
}

/** A patch for the series' name. Texts with the same formula count as one, of which an edit changes every copy. */
function ownWordPatch(source: DataSource | undefined, index: number): SpanPatch[] {
  if (!source?.formula || source.cells) return [];
  const { content, openEnd: start, closeStart: end } = source.formula;
  return [{ start, end, text: escapeXmlText(content.replace(/\d*$/, String(index))) }];
}

function without(owner: XmlSpanNode, names: readonly string[]): SpanPatch[] {
  return owner.children.filter(({ name }) => names.includes(name)).flatMap(removing);
}

/** Patches for the legend. Its hidden or formatted entries refer to series, or to the slices of a pie, by position. */
function legendPatches(root: XmlSpanNode, old: readonly SeriesSources[], change: ChartReshape): SpanPatch[] {
  const isRound = old.some(({ plot }) => isRoundPlot(plot));
  return root.descendants("c:legendEntry").flatMap((entry) => {
    const before = Number(entry.child("c:idx")?.attr("val"));
    const after = isRound
      ? change.categories.findIndex(({ from }) => from === before)
      : change.series.findIndex(({ from }) => from !== undefined && from === old[before]?.index);
    if (after === before) return [];
    return after < 0 ? [{ ...spanOf(entry), text: "" }] : valPatch(entry.child("c:idx"), after);
  });
}

function shifted(cells: CellLine, by: number, isAcross: boolean): CellLine {
  return isAcross ? { ...cells, row: cells.row + by } : { ...cells, column: cells.column + by };
}

function rangeOf({ column, row, length }: CellLine, isAcross: boolean): string {
  const address = (at: number) =>
    cellAddress(isAcross ? column + at : column, isAcross ? row : row + at)
      .replace(/(?=\d)/, "$")
      .replace(/^/, "$");
  return address(0) + (length > 1 ? `:${address(length - 1)}` : "");
}

function contentsOf(series: readonly PlannedSeries[], categories: readonly Content[], isAcross: boolean): CellContents {
  const contents = new Map<string, string | number | undefined>();
  const put = (source: DataSource | undefined, texts: readonly Content[], shift = 0) => {
    if (!source?.cells) return;
    const { column, row } = shifted(source.cells, shift, isAcross);
    for (const [at, text] of Array.from(texts).entries()) {
      const address = isAcross ? cellAddress(column + at, row) : cellAddress(column, row + at);
      contents.set(address, source.isNumeric ? numberOf(text) : text);
    }
  };
  for (const { model, name, values, shift } of series) {
    put(model.categories, categories);
    put(model.name, [name ?? ""], shift);
    put(model.values, values, shift);
  }
  return contents;
}

/** The number in a cell. Undefined for an error. */
function numberOf(text: Content): number | undefined {
  const value = text ? Number(text) : Number.NaN;
  return Number.isFinite(value) ? value : undefined;
}
