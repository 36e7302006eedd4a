/** The optional elements of a chart, such as its title, legend and gridlines. */
import { useState } from "react";
import type { ChartKind } from "../../../pptx-runtime/contract/index.ts";
import { Dialog, defineMessages, Field, type RibbonGroup, showDialog, TextInput } from "../../ui-kit/index.ts";
import type { EditorCommand, EditorState } from "../editor/index.ts";
import { hasBars, isPie } from "./kinds.ts";
import { type ChartChanges, type ChartTarget, editChart, onChart, targetOf, withTarget } from "./selected-chart.ts";
import { t } from "./texts.ts";

const LEGEND_PLACES = defineMessages({
  none: ["无", "None"],
  r: ["右侧", "Right"],
  t: ["顶部", "Top"],
  l: ["左侧", "Left"],
  b: ["底部", "Bottom"],
});

const GAP_WIDTHS_PCT = [0, 25, 50, 100, 150, 200, 300];
const DEFAULT_GAP_WIDTH_PCT = 150;
const TITLES = ["title", "catAxisTitle", "valAxisTitle"] as const;

const hasAxes = (kind: ChartKind) => !isPie(kind);

function TitlesDialog({
  target,
  close,
}: {
  readonly target: ChartTarget;
  readonly close: (changes?: ChartChanges) => void;
}) {
  const [changes, setChanges] = useState<ChartChanges>();
  const offered = hasAxes(target.kind) && target.kind !== "radar" ? TITLES : TITLES.slice(0, 1);
  return (
    <Dialog title={t.titles()} onClose={() => close()} onSubmit={() => close(changes)}>
      {offered.map((name) => (
        <Field key={name} label={t[name]()}>
          <TextInput
            value={changes?.[name] ?? target[name] ?? ""}
            placeholder={t.noTitle()}
            onValueChange={(text) => setChanges({ ...changes, [name]: text })}
          />
        </Field>
      ))}
    </Dialog>
  );
}

const editTitles: EditorCommand = {
  id: "charts.titles",
  label: t.titles,
  icon: "heading",
  ...onChart(),
  run: withTarget(async (target) => {
    const changes = await showDialog<ChartChanges | undefined>((close) => (
      <TitlesDialog target={target} close={close} />
    ));
    if (changes) await editChart(target, changes);
  }),
};

function toggle(name: "dataLabels" | "gridlines"): EditorCommand {
  return {
    id: `charts.${name}`,
    label: t[name],
    checked: (state) => targetOf(state)?.[name] ?? false,
    run: withTarget((target) => editChart(target, { [name]: !target[name] })),
  };
}

const LEGENDS = (["none", "r", "t", "l", "b"] as const).map(
  (legendPos): EditorCommand => ({
    id: `charts.legend.${legendPos}`,
    label: LEGEND_PLACES[legendPos],
    checked: (state) => targetOf(state)?.legendPos === legendPos,
    run: withTarget((target) => editChart(target, { legendPos })),
  }),
);

const GAPS = GAP_WIDTHS_PCT.map(
  (gapWidthPct): EditorCommand => ({
    id: `charts.gap.${gapWidthPct}`,
    label: `${gapWidthPct}%`,
    checked: (state) => (targetOf(state)?.gapWidthPct ?? DEFAULT_GAP_WIDTH_PCT) === gapWidthPct,
    run: withTarget((target) => editChart(target, { gapWidthPct })),
  }),
);

export const ELEMENTS_GROUP: RibbonGroup<EditorState> = {
  id: "elements",
  label: t.elements,
  icon: "chart",
  items: [
    editTitles,
    { kind: "menu", label: t.legend, icon: "list", ...onChart(), items: LEGENDS },
    { ...toggle("dataLabels"), icon: "tag", ...onChart() },
    { ...toggle("gridlines"), icon: "grid", ...onChart(hasAxes) },
    { kind: "menu", label: t.gapWidth, icon: "width", ...onChart(hasBars), items: GAPS },
  ],
};
