import { StatusBar } from "../../ui-kit/index.ts";
import { ZoomControl } from "../ribbon/index.ts";
import { useWindow } from "../view/index.ts";
import { t } from "./messages.ts";
import { SelectionFigures } from "./selection-figures.tsx";
import styles from "./window.module.css";

export function WindowStatusBar() {
  const fileName = useWindow((state) => state.fileName);
  const isUnsaved = useWindow((state) => state.pendingEdits > 0);
  const message = useWindow((state) => state.message);
  const isOpening = useWindow((state) => state.opening);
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
      {isUnsaved && <span className={styles.unsaved}>{t.unsaved()}</span>}
      <span role="status" data-testid="status" className={styles.message}>
        {isOpening ? t.opening() : message}
      </span>
    </StatusBar>
  );
}
