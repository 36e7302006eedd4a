/** The dialog for the source, the position and the appearance of sparklines. */
import { useState } from "react";
import { ColorButton, Dialog, defineMessages, Field, SegmentedControl, showDialog } from "../../../ui-kit/index.ts";
import { RangeLegend, useRangePicker } from "../../dialogs/index.ts";
import { type ShownSparklineGroup, sparklineGroupRefs } from "../../journal/index.ts";
import { view } from "../../view/index.ts";
import { refusesSparklines, type SparklineForm, setSparklines } from "./sparkline-changes.ts";

const t = defineMessages({
  create: ["插入迷你图", "Insert sparklines"],
  edit: ["编辑迷你图", "Edit sparklines"],
  type: ["类型", "Type"],
  line: ["折线", "Line"],
  column: ["柱形", "Column"],
  stacked: ["盈亏", "Win/loss"],
  data: ["数据范围", "Data range"],
  location: ["放置迷你图的位置", "Location"],
  color: ["颜色", "Colour"],
  ok: ["确定", "OK"],
});

const DEFAULT_COLOR = "#376092";

interface Props {
  readonly start: SparklineForm;
  readonly edited?: ShownSparklineGroup | undefined;
  readonly onClose: () => void;
}

function SparklineDialog({ start, edited, onClose }: Props) {
  const [form, setForm] = useState(start);
  const [failure, setFailure] = useState<string>();
  const { picker, rangeField } = useRangePicker(view);
  const set = (change: Partial<SparklineForm>) => {
    setFailure(undefined);
    setForm({ ...form, ...change });
  };
  function submit(): void {
    const message = setSparklines(view, form, edited);
    if (message === undefined) onClose();
    else setFailure(message);
  }
  if (picker) return picker;
  return (
    <Dialog title={edited ? t.edit() : t.create()} onClose={onClose} onSubmit={submit} submitLabel={t.ok()}>
      <Field label={t.type()}>
        <SegmentedControl
          label={t.type()}
          value={form.type}
          items={[
            { value: "line", label: t.line() },
            { value: "column", label: t.column() },
            { value: "stacked", label: t.stacked() },
          ]}
          onChange={(type) => set({ type })}
        />
      </Field>
      <Field label={t.data()}>
        {rangeField({
          label: t.data(),
          value: form.dataRef,
          legend: <RangeLegend source />,
          onChange: (dataRef) => set({ dataRef }),
        })}
      </Field>
      <Field label={t.location()} {...(failure !== undefined && { error: failure })}>
        {rangeField({
          label: t.location(),
          value: form.locationRef,
          legend: <RangeLegend source={false} />,
          onChange: (locationRef) => set({ locationRef }),
        })}
      </Field>
      <Field label={t.color()}>
        <ColorButton label={t.color()} value={form.color} onPick={({ color }) => set({ color })} />
      </Field>
    </Dialog>
  );
}

export function openSparklineDialog(edited?: ShownSparklineGroup, type: SparklineForm["type"] = "line"): void {
  const workbook = view.gridRef.current?.api.getActiveWorkbook();
  if (workbook && refusesSparklines(view, workbook.getActiveSheet().getSheetId())) return;
  const selected = workbook?.getActiveRange()?.getA1Notation() ?? "";
  const start = edited
    ? { type: edited.type, color: edited.color ?? DEFAULT_COLOR, ...sparklineGroupRefs([edited]) }
    : { type, color: DEFAULT_COLOR, dataRef: selected, locationRef: "" };
  void showDialog((close) => <SparklineDialog start={start} edited={edited} onClose={() => close()} />);
}
