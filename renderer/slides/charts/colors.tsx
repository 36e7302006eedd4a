/** A chart's colours: a scheme for all of it, and single bars or slices. */
import { useState } from "react";
import { Dialog, Field, Gallery, type PopupContent, type RibbonGroup, Select, showDialog } from "../../ui-kit/index.ts";
import { api, type EditorCommand, type EditorState, editor, reportFailure, useSlideQuery } from "../editor/index.ts";
import { ThemeColorButton } from "../format/index.ts";
import styles from "./charts.module.css";
import { hasBars, isPie } from "./kinds.ts";
import { withoutPointColors } from "./point-colors.ts";
import {
  type ChartChanges,
  type ChartContent,
  editChart,
  onChart,
  readChart,
  targetOf,
  withTarget,
} from "./selected-chart.ts";
import { t } from "./texts.ts";

const askSchemes = () => api.getChartColorSchemes();

function schemeName(key: string): string {
  const n = key.match(/\d+$/)?.[0] ?? 1;
  return key.startsWith("mono") ? t.monochrome({ n }) : t.colorful({ n });
}

async function applyScheme(colorScheme: string): Promise<void> {
  const target = targetOf(editor.getState());
  if (!target) return;
  const cleared = !isPie(target.kind) && { pointColors: withoutPointColors(await readChart(target)) };
  await editChart(target, { colorScheme, ...cleared });
}

function Palette({ colors }: { readonly colors: readonly string[] }) {
  const stripes = colors.map((color, at) => `${color} 0 ${((at + 1) * 100) / colors.length}%`);
  return <span className={styles.palette} style={{ background: `linear-gradient(90deg, ${stripes.join()})` }} />;
}

const SchemePopup: PopupContent = ({ close }) => {
  // The scheme without colours would give a pie's slices all one colour.
  const items = (useSlideQuery(askSchemes) ?? [])
    .filter(({ colors }) => colors.length > 0)
    .map(({ key, colors }) => ({ id: key, label: schemeName(key), preview: <Palette colors={colors} /> }));
  return (
    <Gallery
      label={t.changeColors()}
      sections={[{ items }]}
      columns={1}
      itemWidth={168}
      itemHeight={28}
      onPick={(key) => {
        close();
        applyScheme(key).catch(reportFailure);
      }}
    />
  );
};

type PointColors = ChartChanges["pointColors"];

interface PointColorsProps {
  readonly content: ChartContent;
  /** How many of the series, from the first, are drawn as bars or slices. */
  readonly seriesCount: number;
  readonly close: (changes?: PointColors) => void;
}

function PointColorsDialog({ content, seriesCount, close }: PointColorsProps) {
  const [series, setSeries] = useState(0);
  const [changes, setChanges] = useState<PointColors>();
  const options = content.series
    .slice(0, seriesCount)
    .map(({ name }, value) => ({ value, label: name || `${value + 1}` }));
  const change = (point: number, color: string | null) =>
    setChanges({ ...changes, [series]: { ...changes?.[series], [point]: color } });
  function colorOf(point: number): string | undefined {
    const changed = changes?.[series]?.[point];
    return (changed === undefined ? content.pointColors[series]?.[point] : changed) ?? content.seriesColors[series];
  }
  return (
    <Dialog title={t.pointColors()} width={360} onClose={() => close()} onSubmit={() => close(changes)}>
      {options.length > 1 && (
        <Field label={t.series()} layout="row">
          <Select value={series} options={options} onChange={setSeries} />
        </Field>
      )}
      {[...content.categories.entries()].map(([point, category]) => (
        <Field key={point} label={category || `${point + 1}`} layout="row">
          <ThemeColorButton
            value={colorOf(point)}
            noneLabel={t.automatic()}
            onPick={({ color }) => change(point, color)}
            onNone={() => change(point, null)}
          />
        </Field>
      ))}
    </Dialog>
  );
}

const colorPoints: EditorCommand = {
  id: "charts.pointColors",
  label: t.pointColors,
  icon: "fill",
  ...onChart((kind) => isPie(kind) || hasBars(kind)),
  run: withTarget(async (target) => {
    const content = await readChart(target);
    const lines = target.kind === "comboBarLine" ? 1 : 0;
    const seriesCount = isPie(target.kind) ? 1 : content.series.length - lines;
    const pointColors = await showDialog<PointColors>((close) => (
      <PointColorsDialog content={content} seriesCount={seriesCount} close={close} />
    ));
    if (pointColors) await editChart(target, { pointColors });
  }),
};

export const COLORS_GROUP: RibbonGroup<EditorState> = {
  id: "colors",
  label: t.colors,
  icon: "palette",
  items: [
    // A scatter chart is written without colours, and takes those of the theme.
    {
      kind: "menu",
      label: t.changeColors,
      icon: "palette",
      ...onChart((kind) => kind !== "scatter"),
      popup: SchemePopup,
    },
    colorPoints,
  ],
};
