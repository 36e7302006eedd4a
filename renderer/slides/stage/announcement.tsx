import { defineMessages } from "../../ui-kit/index.ts";
import { type EditorState, selectedNode, useEditor, writtenText } from "../editor/index.ts";
import { promptOf } from "./rules/prompts.ts";
import styles from "./stage.module.css";

const t = defineMessages({
  shape: ["形状", "Shape"],
  text: ["文本框", "Text box"],
  picture: ["图片", "Picture"],
  group: ["组合", "Group"],
  table: ["表格", "Table"],
  chart: ["图表", "Chart"],
  "placeholder-chip": ["对象", "Object"],
  one: ["已选择{kind} {text}", "{kind} selected {text}"],
  several: ["已选择 {n} 个对象", "{n} objects selected"],
});

function describe(state: EditorState): string {
  const node = selectedNode(state);
  if (node) return t.one({ kind: t[node.type](), text: promptOf(node) ?? writtenText(node).slice(0, 80) }).trim();
  return state.selectedIds.length > 0 ? t.several({ n: state.selectedIds.length }) : "";
}

/** Tells screen readers in words what is selected, since a canvas tells them nothing. */
export function Announcement() {
  return (
    <div className={styles.announcement} aria-live="polite" data-testid="selection">
      {useEditor(describe)}
    </div>
  );
}
