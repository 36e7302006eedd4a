/** The workbook's window: the ribbon on top, the grid with its formula bar and tabs, the status bar below. */

import { useEffect, useRef } from "react";
import { useStore } from "zustand";
import { classNames } from "../../ui-kit/index.ts";
import { OutlineGutter } from "../outline/index.ts";
import { NameBox, ribbonStore, SlicerPane, VisualMenu, WatchPane, WorkbookRibbon } from "../ribbon/index.ts";
import { VisualLayer } from "../visuals/index.ts";
import { startWindow } from "./start-window.ts";
import { WindowStatusBar } from "./status-bar.tsx";
import styles from "./window.module.css";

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
      <WorkbookRibbon />
      <div className={styles.middle}>
        <div className={styles.area}>
          <main ref={host} className={classNames(styles.grid, !hasFormulaBar && "formula-bar-hidden")} />
          <NameBox />
          <VisualLayer menu={<VisualMenu />} />
          <OutlineGutter />
        </div>
        <SlicerPane />
        <WatchPane />
      </div>
      <WindowStatusBar />
    </div>
  );
}
