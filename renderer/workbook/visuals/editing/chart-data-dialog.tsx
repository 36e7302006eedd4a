/** The cells from which each series of a chart is drawn. */
import { useEffect, useState } from "react";
import { type ChartSeries, chartValue, type VisualObject } from "../../../../shared/workbook/index.ts";
import {
  Button,
  Dialog,
  defineMessages,
  Field,
  IconButton,
  TextInput,
  UserError,
  wordsFor,
} from "../../../ui-kit/index.ts";
import { useRangePicker } from "../../dialogs/index.ts";
import { dateCategories, formatsOf } from "../../drawings/index.ts";
import type { ChartEdit } from "../../journal/index.ts";
import { view } from "../../view/index.ts";
import { levelsOf, readPoints } from "../data/chart-points.ts";
import { locateSources } from "../data/source-cells.ts";
import { type SeriesCells, seriesInRange, wholeRange, withSheet } from "../data/whole-chart.ts";
import { t as common } from "../texts.ts";
import styles from "./editing.module.css";
import { useShownVisual } from "./shown-visual.ts";
import { editChart } from "./visual-changes.ts";

const t = defineMessages({
  title: ["选择图表数据", "Select chart data"],
  whole: ["图表数据区域", "Chart data range"],
  name: ["系列名称", "Name"],
  values: ["值", "Values"],
  categories: ["类别", "Categories"],
  add: ["添加系列", "Add a series"],
  remove: ["删除系列 {name}", "Remove series {name}"],
  ok: ["确定", "OK"],
  needed: ["图表至少需要一个系列", "A chart needs at least one series"],
});

interface Row extends SeriesCells {
  readonly key: number;
  /** The chart's present series in this place, if there is one. */
  readonly before?: (ChartSeries & { readonly index: number }) | undefined;
}

const rowsOf = ({ chart }: VisualObject): Row[] =>
  (chart?.series ?? []).map((one, key) => ({
    key,
    name: one.name,
    nameRef: one.nameRef,
    valuesRef: one.valuesRef ?? "",
    categoriesRef: one.categoriesRef ?? "",
    before: { ...one, index: key },
  }));

async function rowsIn(range: string, visual: VisualObject, rows: readonly Row[]): Promise<Row[]> {
  const series = await seriesInRange(view, visual, range, rows);
  return series.map(({ was, ...one }, key) => ({ ...one, key, before: was?.before }));
}

type SeriesSet = NonNullable<ChartEdit["seriesSet"]>;

async function readCells(reference: string, { chart }: VisualObject) {
  const lazy = view.lazyWorkbookRef.current;
  const sources = locateSources(view, reference);
  const [source] = sources;
  if (!lazy || !source) throw new UserError(common.rangeUnreadable({ range: reference }));
  const points = await readPoints(view, lazy, sources, chart);
  return { source, sources, values: points.map((value) => value ?? null) };
}

/** Cuts a text to the length that a chart's file can hold. */
const caption = (text: string) => text.slice(0, 255);

async function readNumbers(
  reference: string,
  visual: VisualObject,
): Promise<Pick<SeriesSet[number], "values" | "numberFormat">> {
  const { source, values } = await readCells(reference, visual);
  const sheet = view.gridRef.current?.api.getActiveWorkbook()?.getSheetBySheetId(source.sheetId);
  const numberFormat = sheet && formatsOf(sheet)(source.area.startRow, source.area.startColumn);
  return { values: values.map(chartValue), numberFormat: numberFormat ?? "General" };
}

type Categories = Pick<SeriesSet[number], "categories" | "outerCategories" | "categoryFormat">;

async function readCategories(reference: string, valuesRef: string, visual: VisualObject): Promise<Categories> {
  const { source, sources, values } = await readCells(reference, visual);
  const levels = levelsOf(sources, locateSources(view, valuesRef));
  if (levels.length > 1) {
    const [categories = [], ...outerCategories] = await Promise.all(
      levels.map(async (level) => {
        const lazy = view.lazyWorkbookRef.current;
        const names = lazy ? await readPoints(view, lazy, level, visual.chart) : [];
        return names.map((name) => caption(String(name ?? "")));
      }),
    );
    return { categories, outerCategories };
  }
  const sheet = view.gridRef.current?.api.getActiveWorkbook()?.getSheetBySheetId(source.sheetId);
  const dates =
    sheet &&
    dateCategories(
      values,
      sources.map(({ area }) => area),
      formatsOf(sheet),
    );
  return dates ?? { categories: values.map((value) => caption(String(value ?? ""))) };
}

async function seriesOf(
  { name, nameRef, valuesRef, categoriesRef, before }: Row,
  visual: VisualObject,
): Promise<SeriesSet[number]> {
  const hasSameValues = before && before.valuesRef === (valuesRef || undefined);
  const { values, numberFormat } = hasSameValues ? before : await readNumbers(valuesRef, visual);
  const hasSameCategories = before && (before.categoriesRef ?? "") === categoriesRef;
  const { categories, outerCategories, categoryFormat }: Categories = hasSameCategories
    ? before
    : categoriesRef
      ? await readCategories(categoriesRef, valuesRef, visual)
      : { categories: [] };
  return {
    name: caption(name),
    ...(nameRef && { nameRef }),
    values,
    ...(numberFormat && { numberFormat }),
    ...(categories && { categories: categories.map(caption) }),
    ...(outerCategories && { outerCategories: outerCategories.map((level) => level.map(caption)) }),
    ...(categoryFormat && { categoryFormat }),
    ...(valuesRef && { valuesRef }),
    ...(categoriesRef && { categoriesRef }),
    ...(before?.color && /^#[0-9a-f]{6}$/i.test(before.color) && { color: before.color }),
  };
}

const isChanged = ({ before, ...row }: Row) =>
  row.name !== before?.name ||
  row.nameRef !== before.nameRef ||
  row.valuesRef !== (before.valuesRef ?? "") ||
  row.categoriesRef !== (before.categoriesRef ?? "");

/**
 * The changed series. Existing ones keep their other settings, such as trend lines. Undefined if nothing has changed.
 */
async function editOf(rows: readonly Row[], visual: VisualObject): Promise<ChartEdit | undefined> {
  const isSameSet = rows.length === visual.chart?.series.length && rows.every(({ before }, at) => before?.index === at);
  if (!isSameSet) return { seriesSet: await Promise.all(rows.map((row) => seriesOf(row, visual))) };
  const changed = rows.filter(isChanged);
  const series = changed.map(async (row) => {
    const { color: _, ...data } = await seriesOf(row, visual);
    // Without a format of their own, the new categories would keep the old one, and numbers might be shown as dates.
    const categoryFormat = row.before?.categoryFormat && (data.categoryFormat ?? "General");
    return { index: rows.indexOf(row), ...data, ...(categoryFormat && { categoryFormat }) };
  });
  return changed.length > 0 ? { series: await Promise.all(series) } : undefined;
}

/** The series that follow from a range, once it can be read. */
function useRowsIn(range: string | undefined, visual: VisualObject, own: readonly Row[]): readonly Row[] | undefined {
  const [found, setFound] = useState<readonly Row[]>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a chart that is drawn anew has the same series
  useEffect(() => {
    let isWanted = true;
    const show = (rows: readonly Row[] | undefined) => isWanted && setFound(rows);
    if (range?.trim())
      rowsIn(range, visual, own).then(show, () => {
        // The person may still be typing the range. An error is shown when they confirm it.
      });
    else show(undefined);
    return () => {
      isWanted = false;
    };
  }, [range, own]);
  return range === undefined ? undefined : found;
}

interface Props {
  readonly visual: VisualObject;
  readonly onClose: () => void;
}

export function ChartDataDialog({ visual: opened, onClose }: Props) {
  const visual = useShownVisual(opened);
  const [own, setOwn] = useState<readonly Row[]>(() => rowsOf(visual));
  const [range, setRange] = useState<string>();
  const found = useRowsIn(range, visual, own);
  const rows = found ?? own;
  const [failure, setFailure] = useState<string>();
  const [added, setAdded] = useState<number>();
  const { picker, rangeField } = useRangePicker(view);
  function setRows(next: readonly Row[]): void {
    setRange(undefined);
    setOwn(next);
  }
  const change = (key: number, part: Partial<Row>) =>
    setRows(rows.map((row) => (row.key === key ? { ...row, ...part } : row)));
  const withoutSign = (typed: string) => typed.replace(/^=/, "");

  async function submit(): Promise<void> {
    try {
      const chosen = range?.trim() ? await rowsIn(range, visual, own) : rows;
      if (chosen.length === 0) return setFailure(t.needed());
      const whole = chosen.map((row) => ({
        ...row,
        valuesRef: withSheet(view, row.valuesRef, visual.sheetId),
        categoriesRef: withSheet(view, row.categoriesRef, visual.sheetId),
      }));
      const edit = await editOf(whole, visual);
      if (edit) editChart(view, visual, edit);
      onClose();
    } catch (error) {
      setFailure(wordsFor(error));
    }
  }

  if (picker) return picker;
  return (
    <Dialog title={t.title()} width={720} onClose={onClose} onSubmit={() => void submit()} submitLabel={t.ok()}>
      <div className={styles.form}>
        <Field label={t.whole()}>
          {rangeField({
            label: t.whole(),
            value: range ?? wholeRange(view, own),
            takesSeveral: true,
            onChange: (typed) => setRange(withoutSign(typed)),
          })}
        </Field>
        <div className={styles.series}>
          <span className={styles.head}>{t.name()}</span>
          <span className={styles.head}>{t.values()}</span>
          <span className={styles.head}>{t.categories()}</span>
          <span />
        </div>
        {rows.map((row) => (
          <div key={row.key} className={styles.series}>
            <TextInput
              label={t.name()}
              autoFocus={row.key === added}
              value={row.name}
              onValueChange={(name) => change(row.key, { name, nameRef: undefined })}
            />
            {rangeField({
              label: t.values(),
              value: row.valuesRef,
              onChange: (range) => change(row.key, { valuesRef: withoutSign(range) }),
            })}
            {rangeField({
              label: t.categories(),
              value: row.categoriesRef,
              onChange: (range) => change(row.key, { categoriesRef: withoutSign(range) }),
            })}
            <IconButton
              icon="delete"
              label={t.remove({ name: row.name })}
              onClick={() => setRows(rows.filter((one) => one !== row))}
            />
          </div>
        ))}
        <Field label="" {...(failure !== undefined && { error: failure })}>
          <Button
            onClick={() => {
              const key = Math.max(0, ...rows.map((row) => row.key)) + 1;
              setAdded(key);
              setRows([...rows, { key, name: "", valuesRef: "", categoriesRef: rows[0]?.categoriesRef ?? "" }]);
            }}
          >
            {t.add()}
          </Button>
        </Field>
      </div>
    </Dialog>
  );
}
