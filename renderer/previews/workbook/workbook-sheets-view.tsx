import { lazy, Suspense, useCallback, useState } from "react";
import { type CellPosition, cellAddress } from "../../../shared/workbook/index.ts";
import { EmptyState, Tabs, toast } from "../../ui-kit/index.ts";
import { FindBar, type Finding, openOnFindKey } from "../find-bar.tsx";
import { usePreviewHost } from "../host.ts";
import { t as previewTexts } from "../texts.ts";
import { CellBar } from "./cell-bar.tsx";
import { findMatches, type Match } from "./finding.ts";
import type { WorkbookPreview } from "./protocol.ts";
import { SheetGrid } from "./sheet-grid.tsx";
import { modelOf } from "./sheet-model.ts";
import { t } from "./texts.ts";
import styles from "./workbook.module.css";

const ChartPanel = lazy(async () => ({ default: (await import("./chart-panel.tsx")).ChartPanel }));

const FIRST_CELL: CellPosition = { row: 0, column: 0 };

interface WorkbookSheetsViewProps {
  readonly preview: WorkbookPreview;
  readonly title: string;
  readonly finding: Finding;
}

export function WorkbookSheetsView({ preview, title, finding }: WorkbookSheetsViewProps) {
  const { sheets, looks, activeSheet } = preview;
  const { copyText } = usePreviewHost();
  const [chosen, setChosen] = useState(activeSheet);
  const [selected, setSelected] = useState(FIRST_CELL);
  const index = Math.min(chosen, sheets.length - 1);
  const sheet = sheets[index];
  const showMatch = useCallback(({ sheet: found, row, column }: Match) => {
    setChosen(found);
    setSelected({ row, column });
  }, []);
  const find = useCallback((sought: string) => findMatches(sheets, sought), [sheets]);
  if (!sheet) return <EmptyState icon="table" title={t.emptyFile()} className={styles.empty} />;

  const model = modelOf(sheet);
  const hasGrid = sheet.rowCount > 0 && sheet.columnCount > 0 && sheet.renderMode !== "chartOnly";
  // The file may have changed, and have fewer cells now.
  const cell = {
    row: model.rows.shown(Math.min(selected.row, sheet.rowCount - 1)),
    column: model.columns.shown(Math.min(selected.column, sheet.columnCount - 1)),
  };
  const content = model.cell(cell);
  async function copy() {
    const text = content?.t;
    if (text) toast((await copyText(text)) ? previewTexts.copied() : previewTexts.copyFailed(), { duration: 2200 });
  }
  return (
    <section aria-label={title} className={styles.workbook} onKeyDown={(event) => openOnFindKey(event, finding.open)}>
      {sheets.length > 1 && (
        <Tabs
          label={t.sheets()}
          items={sheets.map(({ name }, at) => ({ value: String(at), label: name }))}
          value={String(index)}
          onChange={(next) => {
            setChosen(Number(next));
            setSelected(FIRST_CELL);
          }}
          className={styles.tabs}
        />
      )}
      {finding.isOpen && <FindBar label={t.find()} finding={finding} find={find} onFound={showMatch} />}
      {hasGrid && (
        <CellBar
          address={cellAddress(cell.row, cell.column)}
          text={content?.t}
          formula={content?.f}
          note={content?.n}
        />
      )}
      {hasGrid && (
        <SheetGrid model={model} looks={looks} selected={cell} onSelect={setSelected} onCopy={() => void copy()} />
      )}
      {sheet.isCut && <p className={styles.notice}>{t.isCut({ n: sheet.rowCount })}</p>}
      {sheet.charts.length > 0 && (
        <Suspense fallback={<div className={styles.charts} />}>
          <ChartPanel charts={sheet.charts} />
        </Suspense>
      )}
      {!hasGrid && sheet.charts.length === 0 && (
        <EmptyState icon="table" title={sheets.length > 1 ? t.emptySheet() : t.emptyFile()} className={styles.empty} />
      )}
    </section>
  );
}
