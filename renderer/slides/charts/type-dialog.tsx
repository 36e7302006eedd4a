import { useState } from "react";
import type { ChartKind } from "../../../pptx-runtime/contract/index.ts";
import { Dialog, Gallery } from "../../ui-kit/index.ts";
import { CHART_KINDS, isChartKind, KIND_NAMES } from "./kinds.ts";
import { ChartPreview } from "./preview.tsx";
import { t } from "./texts.ts";

interface ChartTypeDialogProps {
  /** The chart's present kind. Undefined for a chart that is yet to be inserted. */
  readonly current: ChartKind | undefined;
  readonly onConfirm: (kind: ChartKind) => void;
  readonly onClose: () => void;
}

const SECTIONS = [
  { items: CHART_KINDS.map((id) => ({ id, label: KIND_NAMES[id], preview: <ChartPreview kind={id} width={110} /> })) },
];

export function ChartTypeDialog({ current, onConfirm, onClose }: ChartTypeDialogProps) {
  const [kind, setKind] = useState(current ?? "bar");
  const title = current ? t.ribbonChangeChartType() : t.insertChart();
  return (
    <Dialog title={title} width={700} closesOnBackdrop onClose={onClose} onSubmit={() => onConfirm(kind)}>
      <Gallery
        label={t.type()}
        sections={SECTIONS}
        selected={kind}
        columns={5}
        itemWidth={128}
        itemHeight={88}
        captions
        onPick={(id) => isChartKind(id) && setKind(id)}
        onConfirm={(id) => isChartKind(id) && onConfirm(id)}
      />
    </Dialog>
  );
}
