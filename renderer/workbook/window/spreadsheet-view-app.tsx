/** The window of a workbook: the ribbon, the grid with its formula bar and tabs, and the status bar. */
import { useEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { useStore } from "zustand";
import { Button, classNames, PagePart, ProgressBar, StatusBar, UiRoot } from "../../ui-kit/index.ts";
import { OutlineGutter } from "../outline/index.ts";
import {
  NameBox,
  ribbonStore,
  SlicerPane,
  VisualMenu,
  WatchPane,
  WorkbookRibbon,
  ZoomControl,
} from "../ribbon/index.ts";
import { type Underway, useWindow, windowTexts } from "../view/index.ts";
import { VisualLayer } from "../visuals/index.ts";
import { SelectionFigures } from "./selection-figures.tsx";
import { startWindow } from "./start-window.ts";
import { t } from "./texts.ts";
import styles from "./window.module.css";

/** Shows the window. It may not be known yet which workbook it will have, since pages are started in advance. */
export function showWindow(queuedWorkbookAtBoot: Promise<boolean>): void {
  const root = createRoot(document.getElementById("root") ?? document.body);
  // The browser keeps compiled only what has run by the end of this task. If the window were drawn in a later one, most
  // functions of the start would be compiled anew each time.
  flushSync(() =>
    root.render(
      <UiRoot>
        <SpreadsheetViewApp queuedWorkbookAtBoot={queuedWorkbookAtBoot} />
      </UiRoot>,
    ),
  );
}

/** Shows the progress of work in the background. */
function WorkUnderway({ title, work }: { readonly title: string; readonly work: Underway | undefined }) {
  if (!work) return null;
  return (
    <span className={styles.underway} data-answers-always="">
      {title}
      <ProgressBar value={work.done} label={title} />
      {work.cancel && (
        <Button variant="link" onClick={work.cancel}>
          {t.stop()}
        </Button>
      )}
    </span>
  );
}

function WindowStatusBar() {
  const fileName = useWindow((state) => state.fileName);
  const isUnsaved = useWindow((state) => state.pendingEdits > 0 || state.isRestored);
  const message = useWindow((state) => state.message);
  // This message isn't shown together with "unsaved changes", which would contradict it.
  const savedAs = windowTexts.appSavedAs({ name: fileName ?? "" });
  const outdated = [windowTexts.appSaved(), savedAs, windowTexts.appNothingToSave(), t.appOpened()];
  const isOutdated = isUnsaved && outdated.includes(message);
  const isOpening = useWindow((state) => state.opening);
  const loading = useWindow((state) => state.loading);
  const saving = useWindow((state) => state.saving);
  return (
    <StatusBar
      trailing={
        <>
          <SelectionFigures />
          <ZoomControl />
        </>
      }
    >
      <span className={styles.fileName} title={fileName}>
        {fileName ?? t.untitled()}
      </span>
      <WorkUnderway title={t.loading()} work={loading} />
      <WorkUnderway title={t.saving()} work={saving} />
      {isUnsaved && <span className={styles.unsaved}>{t.unsaved()}</span>}
      <span role="status" data-testid="status" className={styles.message}>
        {isOpening ? t.opening() : !isOutdated && message}
      </span>
    </StatusBar>
  );
}

interface Props {
  readonly queuedWorkbookAtBoot: Promise<boolean>;
}

export function SpreadsheetViewApp({ queuedWorkbookAtBoot }: Props) {
  const host = useRef<HTMLDivElement>(null);
  const hasFormulaBar = useStore(ribbonStore, (state) => state.formulaBarVisible);
  useEffect(() => {
    if (host.current) startWindow(host.current, queuedWorkbookAtBoot);
  }, [queuedWorkbookAtBoot]);
  return (
    <div className={styles.window}>
      <PagePart>
        <WorkbookRibbon />
      </PagePart>
      <div className={styles.middle}>
        <div className={styles.area}>
          <main ref={host} className={classNames(styles.grid, !hasFormulaBar && "formula-bar-hidden")} />
          <PagePart>
            <NameBox />
          </PagePart>
          <PagePart>
            <VisualLayer menu={<VisualMenu />} />
          </PagePart>
          <PagePart>
            <OutlineGutter />
          </PagePart>
        </div>
        <PagePart>
          <SlicerPane />
        </PagePart>
        <PagePart>
          <WatchPane />
        </PagePart>
      </div>
      <PagePart>
        <WindowStatusBar />
      </PagePart>
    </div>
  );
}
