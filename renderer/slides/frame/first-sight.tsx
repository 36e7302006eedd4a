/** The page while the editor's code is loading: the first slide in its final place, and empty areas for the rest. */
import type { RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { classNames, RibbonRoom, StatusBar } from "../../ui-kit/index.ts";
import { useStoredSize } from "../editor/index.ts";
import { NOTES_HEIGHT } from "../notes/height.ts";
import { StillStage } from "../stage/index.ts";
import { useStripWidth } from "../strip/index.ts";
import styles from "./first-sight.module.css";
import frame from "./frame.module.css";

export function FirstSight({ slide }: { readonly slide: RenderSlide }) {
  return (
    <div className={classNames(frame.editor, styles.loading)}>
      <RibbonRoom />
      <div className={frame.workspace}>
        <div className={styles.strip} style={{ width: useStripWidth().value }} />
        <div className={frame.middle}>
          <div className={frame.stage}>
            <StillStage slide={slide} />
          </div>
          <div className={styles.notes} style={{ height: useStoredSize(NOTES_HEIGHT).value }} />
        </div>
      </div>
      <StatusBar />
    </div>
  );
}
