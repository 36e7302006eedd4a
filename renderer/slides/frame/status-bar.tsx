import { fileNameOf } from "../../../shared/index.ts";
import { CommandButton, defineMessages, Slider, StatusBar } from "../../ui-kit/index.ts";
import { useEditor } from "../editor/index.ts";
import { showFromCurrent } from "../show/index.ts";
import { toggleNotes } from "../view/commands.ts";
import { fitToWindow, MAX_ZOOM, MIN_ZOOM, setZoom, zoomIn, zoomOut } from "../view/zoom.ts";
import styles from "./frame.module.css";

const t = defineMessages({
  position: ["第 {n} 张，共 {count} 张", "Slide {n} of {count}"],
  master: ["幻灯片母版", "Slide master"],
  untitled: ["未命名演示文稿", "Untitled presentation"],
  unsaved: ["有未保存的更改", "Unsaved changes"],
  zoom: ["缩放比例", "Zoom"],
});

export function EditorStatusBar() {
  const position = useEditor(({ master, current, slides }) =>
    master ? t.master() : t.position({ n: Math.min(current + 1, slides.length), count: slides.length }),
  );
  const path = useEditor((state) => state.path);
  const dirty = useEditor((state) => state.dirty);
  const status = useEditor((state) => state.status);
  const trailing = (
    <>
      <CommandButton command={toggleNotes} />
      <CommandButton command={showFromCurrent} size="icon" />
      <ZoomControl />
    </>
  );
  return (
    <StatusBar trailing={trailing}>
      <span className={styles.fileName} title={path}>
        {fileNameOf(path) || t.untitled()}
      </span>
      <span>{position}</span>
      {dirty && <span className={styles.unsaved}>{t.unsaved()}</span>}
      <span role="status" data-testid="status" className={styles.message}>
        {status}
      </span>
    </StatusBar>
  );
}

function ZoomControl() {
  const percent = useEditor((state) => Math.round(state.zoom * 100));
  return (
    <>
      <CommandButton command={{ ...zoomOut, icon: "minus" }} size="icon" />
      <Slider
        label={t.zoom()}
        className={styles.zoom}
        min={MIN_ZOOM * 100}
        max={MAX_ZOOM * 100}
        step={5}
        value={percent}
        onChange={(value) => setZoom(value / 100)}
      />
      <CommandButton command={{ ...zoomIn, icon: "add" }} size="icon" />
      <span className={styles.percent}>{percent}%</span>
      <CommandButton command={fitToWindow} size="icon" />
    </>
  );
}
