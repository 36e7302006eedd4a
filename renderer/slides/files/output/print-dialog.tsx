/** The dialog for the printed slides and their layout. The printer is chosen afterwards, in the system's dialog. */
import { useMemo, useState } from "react";
import {
  PRINT_LAYOUTS,
  PRINT_ORIENTATIONS,
  type PrintLayout,
  type PrintOrientation,
  parsePrintRange,
  printPageCount,
  type RenderSlide,
} from "../../../../pptx-runtime/contract/index.ts";
import {
  Checkbox,
  Dialog,
  defineMessages,
  EmptyState,
  Field,
  RadioGroup,
  Select,
  TextInput,
} from "../../../ui-kit/index.ts";
import styles from "./print.module.css";
import { type PrintJob, PrintPreview } from "./print-preview.tsx";

const t = defineMessages({
  print: ["打印", "Print"],
  scope: ["打印范围", "Slides to print"],
  all: ["全部幻灯片", "All slides"],
  withoutHidden: ["全部幻灯片（不含隐藏）", "All slides, except hidden ones"],
  current: ["当前幻灯片", "Current slide"],
  selected: ["选中的幻灯片", "Selected slides"],
  custom: ["自定义范围", "Custom range"],
  numbers: ["幻灯片编号", "Slide numbers"],
  example: ["例如 1-3, 5", "Such as 1-3, 5"],
  badRange: ["请输入 1 到 {max} 之间的编号或范围", "Enter numbers or ranges from 1 to {max}"],
  layout: ["打印版式", "Layout"],
  full: ["整页幻灯片", "Full page slides"],
  notes: ["备注页", "Notes pages"],
  handout2: ["讲义（每页 2 张）", "Handout, 2 slides a page"],
  handout3: ["讲义（每页 3 张）", "Handout, 3 slides a page"],
  handout6: ["讲义（每页 6 张）", "Handout, 6 slides a page"],
  orientation: ["纸张方向", "Orientation"],
  portrait: ["纵向", "Portrait"],
  landscape: ["横向", "Landscape"],
  frame: ["幻灯片加框", "Frame slides"],
  summary: ["{slides} 张幻灯片，共 {pages} 页", "Slides: {slides}, pages: {pages}"],
  nothing: ["所选范围内没有可打印的幻灯片", "There are no slides to print in this range"],
});

type Scope = "all" | "selected" | "custom";

interface PrintDialogProps {
  readonly slides: readonly RenderSlide[];
  readonly notes: readonly string[];
  readonly selected: readonly number[];
  close(job: PrintJob | undefined): void;
}

export function PrintDialog({ slides, notes, selected, close }: PrintDialogProps) {
  const [scope, setScope] = useState<Scope>("all");
  const [range, setRange] = useState("");
  const [layout, setLayout] = useState<PrintLayout>("full");
  const [orientation, setOrientation] = useState<PrintOrientation>("portrait");
  const [frame, setFrame] = useState(false);

  const job = useMemo((): PrintJob => {
    // Hidden slides are printed only if people ask for them by selection or by number.
    const named = scope === "selected" ? selected : (parsePrintRange(range, slides.length) ?? []);
    const isChosen = (_: unknown, index: number) => (scope === "all" ? !slides[index]?.hidden : named.includes(index));
    return { slides: slides.filter(isChosen), notes: notes.filter(isChosen), layout, orientation, frame };
  }, [slides, notes, selected, scope, range, layout, orientation, frame]);

  const count = job.slides.length;
  const isRangeWrong = scope === "custom" && range.trim() !== "" && count === 0;
  return (
    <Dialog
      title={t.print()}
      width={920}
      submitLabel={t.print()}
      submitDisabled={count === 0}
      onSubmit={() => close(job)}
      onClose={() => close(undefined)}
      footer={
        <span role="status" className={styles.summary}>
          {count > 0 && t.summary({ slides: count, pages: printPageCount(count, layout) })}
        </span>
      }
    >
      <div className={styles.columns}>
        <div className={styles.settings}>
          <Field label={t.scope()}>
            <RadioGroup<Scope>
              value={scope}
              onChange={setScope}
              options={[
                { value: "all", label: slides.some(({ hidden }) => hidden) ? t.withoutHidden() : t.all() },
                { value: "selected", label: selected.length > 1 ? t.selected() : t.current() },
                { value: "custom", label: t.custom() },
              ]}
            />
          </Field>
          <Field label={t.numbers()} error={isRangeWrong ? t.badRange({ max: slides.length }) : undefined}>
            <TextInput
              value={range}
              placeholder={t.example()}
              onValueChange={(text) => {
                setRange(text);
                setScope("custom");
              }}
            />
          </Field>
          <Field label={t.layout()}>
            <Select
              value={layout}
              onChange={setLayout}
              options={PRINT_LAYOUTS.map((value) => ({ value, label: t[value]() }))}
            />
          </Field>
          {layout === "full" ? (
            <Checkbox label={t.frame()} checked={frame} onChange={setFrame} />
          ) : (
            <Field label={t.orientation()}>
              <RadioGroup
                direction="row"
                value={orientation}
                onChange={setOrientation}
                options={PRINT_ORIENTATIONS.map((value) => ({ value, label: t[value]() }))}
              />
            </Field>
          )}
        </div>
        <div className={styles.desk}>
          {count > 0 ? <PrintPreview job={job} /> : <EmptyState icon="print" title={t.nothing()} />}
        </div>
      </div>
    </Dialog>
  );
}
