import { useState } from "react";
import { wholeNumbers } from "../../../../shared/index.ts";
import { Checkbox, classNames, defineMessages, IconButton } from "../../../ui-kit/index.ts";
import { monthOfKey } from "../recompute/date-members.ts";
import styles from "./slicers.module.css";
import type { MonthRange, PivotSlicer, PivotTimeline } from "./store.ts";

const t = defineMessages({
  dlgSlicerAria: ["切片器：{name}", "Slicer: {name}"],
  dlgTimelineAria: ["日程表：{name}", "Timeline: {name}"],
  dlgSlicerClear: ["清除筛选，全部选中", "Clear Filter and Select All"],
  dlgSlicerRemove: ["移除", "Remove"],
  allMonths: ["全部时间", "All months"],
});

interface SlicerStackProps {
  readonly slicers: readonly PivotSlicer[];
  readonly timelines: readonly PivotTimeline[];
  readonly onToggle: (slicer: PivotSlicer, member: number) => void;
  readonly onSelectAll: (slicer: PivotSlicer) => void;
  readonly onRange: (timeline: PivotTimeline, range: MonthRange | null) => void;
  readonly onRemove: (id: string) => void;
}

export function SlicerStack({ slicers, timelines, onToggle, onSelectAll, onRange, onRemove }: SlicerStackProps) {
  if (slicers.length + timelines.length === 0) return null;
  return (
    <div className={styles.stack} data-density="compact" data-ui-pane="">
      {slicers.map((slicer) => (
        <section key={slicer.id} className={styles.panel} aria-label={t.dlgSlicerAria({ name: slicer.fieldName })}>
          <PanelHeader
            filter={slicer}
            canClear={slicer.members.length > slicer.selected.length}
            onClear={() => onSelectAll(slicer)}
            onRemove={onRemove}
          />
          <div className={styles.members}>
            {slicer.members.map(({ member, label }) => (
              <Checkbox
                key={member}
                className={styles.member}
                label={label}
                checked={slicer.selected.includes(member)}
                onChange={() => onToggle(slicer, member)}
              />
            ))}
          </div>
        </section>
      ))}
      {timelines.map((timeline) => (
        <section
          key={timeline.id}
          className={styles.panel}
          aria-label={t.dlgTimelineAria({ name: timeline.fieldName })}
        >
          <PanelHeader
            filter={timeline}
            canClear={timeline.range !== null}
            onClear={() => onRange(timeline, null)}
            onRemove={onRemove}
          />
          <Months timeline={timeline} onRange={(range) => onRange(timeline, range)} />
        </section>
      ))}
    </div>
  );
}

interface PanelHeaderProps {
  readonly filter: PivotSlicer | PivotTimeline;
  readonly canClear: boolean;
  readonly onClear: () => void;
  readonly onRemove: (id: string) => void;
}

function PanelHeader({ filter, canClear, onClear, onRemove }: PanelHeaderProps) {
  return (
    <header className={styles.header}>
      <h3 title={filter.pivotPath}>{filter.fieldName}</h3>
      <IconButton icon="filterClear" size="sm" label={t.dlgSlicerClear()} disabled={!canClear} onClick={onClear} />
      <IconButton icon="close" size="sm" label={t.dlgSlicerRemove()} onClick={() => onRemove(filter.id)} />
    </header>
  );
}

const monthText = (key: number) => {
  const { year, month } = monthOfKey(key);
  return `${year}/${month}`;
};

interface MonthsProps {
  readonly timeline: PivotTimeline;
  readonly onRange: (range: MonthRange) => void;
}

/** The months of a timeline. A click selects one, and dragging or Shift selects several. */
function Months({ timeline, onRange }: MonthsProps) {
  const { minMonth, maxMonth, range } = timeline;
  const [drag, setDrag] = useState<{ readonly start: number; readonly end: number }>();
  const shown = drag ? { from: Math.min(drag.start, drag.end), to: Math.max(drag.start, drag.end) } : range;
  const months = wholeNumbers(minMonth, maxMonth);
  function finish() {
    if (drag && shown) onRange(shown);
    setDrag(undefined);
  }
  return (
    <>
      <p className={styles.range}>{shown ? `${monthText(shown.from)} – ${monthText(shown.to)}` : t.allMonths()}</p>
      <div className={styles.months} onPointerUp={finish} onPointerLeave={finish}>
        {months.map((key) => {
          const { year, month } = monthOfKey(key);
          return (
            <button
              key={key}
              type="button"
              title={monthText(key)}
              aria-label={monthText(key)}
              aria-pressed={!shown || (key >= shown.from && key <= shown.to)}
              className={classNames(styles.month, (month === 1 || key === minMonth) && styles.yearStart)}
              data-year={month === 1 || key === minMonth ? year : undefined}
              onPointerDown={(event) => {
                event.currentTarget.releasePointerCapture(event.pointerId);
                setDrag({ start: event.shiftKey && range ? range.from : key, end: key });
              }}
              onPointerEnter={() => drag && setDrag({ ...drag, end: key })}
              // Only clicks by Enter or the space bar are handled here. These have no pointer events.
              onClick={(event) => event.detail === 0 && onRange({ from: key, to: key })}
            >
              {month}
            </button>
          );
        })}
      </div>
    </>
  );
}
