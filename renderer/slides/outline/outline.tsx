import type { RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { canEditSlide, type EditorCommand, editor } from "../editor/index.ts";
import styles from "./outline.module.css";
import { slideOutline } from "./slide-outline.ts";

const t = defineMessages({
  outline: ["大纲视图", "Outline View"],
  note: ["以每页的标题和文字代替缩略图。", "Shows each slide's title and text in place of its thumbnail."],
  noText: ["（无文字）", "(No text)"],
});

export const toggleOutline: EditorCommand = {
  id: "view.outline",
  label: t.outline,
  description: t.note,
  icon: "outline",
  enabled: canEditSlide,
  checked: (state) => state.showsOutline && !state.master,
  run: (state) => editor.setState({ showsOutline: !state.showsOutline }),
};

export function OutlineEntry({ slide }: { readonly slide: RenderSlide }) {
  const { title, lines } = slideOutline(slide);
  if (!title) return t.noText();
  return (
    <>
      <div className={styles.title}>{title}</div>
      <div className={styles.lines}>{lines.join("\n")}</div>
    </>
  );
}
