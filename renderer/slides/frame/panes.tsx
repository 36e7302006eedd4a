/** The pane beside the stage. There is one at a time, and its code loads when it first opens. */
import type { ComponentType } from "react";
import { defineMessages, Splitter } from "../../ui-kit/index.ts";
import { AiPanel } from "../ai/index.ts";
import { AnimationPane } from "../animations/index.ts";
import { BackgroundPane } from "../design/index.ts";
import { type Pane, useEditor, useStoredSize } from "../editor/index.ts";
import { FormatPanel } from "../format/index.ts";
import { CommentsPane } from "../review/index.ts";
import styles from "./frame.module.css";

const t = defineMessages({ width: ["任务窗格宽度", "Width of the pane"] });

const PANE_WIDTH = { key: "quorvel-slides-pane-width", initial: 300, min: 260, max: 560 };

/** The panes by name. Each is a `SidePane` that fills the room it is given. */
const PANES: Partial<Record<Pane, ComponentType>> = {
  format: FormatPanel,
  background: BackgroundPane,
  animations: AnimationPane,
  comments: CommentsPane,
  ai: AiPanel,
};

export function OpenPane() {
  const width = useStoredSize(PANE_WIDTH);
  const Content = useEditor((state) => state.pane && PANES[state.pane]);
  if (!Content) return null;
  return (
    <>
      <Splitter label={t.width()} pane="right" {...width} />
      <div className={styles.pane} style={{ width: width.value }}>
        <Content />
      </div>
    </>
  );
}
