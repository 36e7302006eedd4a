import { useLayoutEffect, useRef, useState } from "react";
import { Button, Dialog, keepFocus } from "../../../ui-kit/index.ts";
import { reportFailure } from "../../editor/index.ts";
import styles from "../charts.module.css";
import type { ChartData } from "../sample-data.ts";
import {
  dataOf,
  firstFault,
  isShareFormat,
  type Sheet,
  type Spot,
  sheetOf,
  widthOf,
  withBlank,
  without,
  written,
} from "./sheet.ts";
import { nameOf, SheetGrid } from "./sheet-grid.tsx";
import { t } from "./texts.ts";
import { useSheetHistory } from "./use-sheet-history.ts";

interface DataDialogProps {
  readonly data: ChartData & { readonly numberFormats?: readonly (string | undefined)[] | undefined };
  readonly isScatter: boolean;
  /** Sends the data. If it returns false, the dialog stays open with what was typed. */
  readonly apply: (data: ChartData) => Promise<boolean>;
  readonly close: () => void;
}

function problemWith(sheet: Sheet): string | undefined {
  const fault = firstFault(sheet);
  if (fault) return t.notANumber({ cell: nameOf(fault) });
  const { categories, series } = dataOf(sheet);
  return categories.length === 0 || series.length === 0 ? t.empty() : undefined;
}

export function DataDialog({ data, isScatter, apply, close }: DataDialogProps) {
  const [initial] = useState(() => sheetOf(data));
  const [busy, setBusy] = useState(false);
  const [sheet, setSheet] = useState(initial);
  const problem = problemWith(sheet);
  async function submit(): Promise<void> {
    setBusy(true);
    const isDone =
      sheet === initial || (await apply(dataOf(sheet, data.numberFormats?.some(isShareFormat))).catch(reportFailure));
    setBusy(false);
    if (isDone) close();
  }
  return (
    <Dialog
      title={t.title()}
      description={isScatter ? t.hintScatter() : t.hint()}
      width={720}
      busy={busy}
      submitDisabled={problem !== undefined}
      onClose={close}
      onSubmit={submit}
    >
      <SheetEditor initial={initial} onChange={setSheet} />
      <div role="alert" className={styles.problem}>
        {problem}
      </div>
    </Dialog>
  );
}

function SheetEditor({ initial, onChange }: { readonly initial: Sheet; readonly onChange: (sheet: Sheet) => void }) {
  const area = useRef<HTMLDivElement>(null);
  const [sheet, change] = useSheetHistory(initial, area);
  const [active, setActive] = useState<Spot>({ row: 1, col: 1 });
  useLayoutEffect(() => onChange(sheet), [sheet, onChange]);

  function reshape(next: Sheet, spot = active): void {
    change(next);
    setActive({ row: Math.min(spot.row, next.length), col: Math.min(spot.col, widthOf(next)) });
  }
  const countOf = (axis: keyof Spot) => (axis === "row" ? sheet.length : widthOf(sheet));
  function insert(axis: keyof Spot): void {
    const index = Math.min(active[axis] + 1, countOf(axis));
    reshape(withBlank(sheet, axis, index), { row: 0, col: 0, [axis]: index });
  }
  const deleting = (axis: keyof Spot) => ({
    disabled: active[axis] === 0 || active[axis] >= countOf(axis),
    onClick: () => reshape(without(sheet, axis, active[axis])),
  });
  return (
    <div ref={area} className={styles.sheetEditor}>
      <SheetGrid
        sheet={sheet}
        active={active}
        onActive={setActive}
        onType={(at, text) => change(written(sheet, at, [[text]]), nameOf(at))}
        onPaste={(at, block) => reshape(written(sheet, at, block))}
      />
      <div role="toolbar" className={styles.tools} data-density="compact" onMouseDown={keepFocus}>
        <Button icon="insertRowBelow" onClick={() => insert("row")}>
          {t.insertRow()}
        </Button>
        <Button icon="insertColumnRight" onClick={() => insert("col")}>
          {t.insertSeries()}
        </Button>
        <Button icon="tableRows" {...deleting("row")}>
          {t.deleteRow()}
        </Button>
        <Button icon="tableColumns" {...deleting("col")}>
          {t.deleteSeries()}
        </Button>
      </div>
    </div>
  );
}
