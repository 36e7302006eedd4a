/** Opening the format pane on one of its pages. */
import { createStore } from "zustand";
import { defineMessages } from "../../ui-kit/index.ts";
import { type EditorCommand, editor, hasSelection } from "../editor/index.ts";

const t = defineMessages({
  format: ["设置格式…", "Format…"],
  size: ["大小和位置…", "Size and Position…"],
  effects: ["效果选项…", "Effect Options…"],
  moreFills: ["渐变和透明度…", "Gradient and Transparency…"],
  moreLines: ["其他线条…", "More Lines…"],
});

type PanePage = "paint" | "effects" | "layout";

/**
 * `keepsProportions` is absent until the person has chosen. Until then, pictures keep their proportions, and shapes
 * don't.
 */
export const paneState = createStore<{ page: PanePage; keepsProportions?: boolean }>(() => ({ page: "paint" }));

function opener(
  id: string,
  label: () => string,
  page: PanePage,
  icon: EditorCommand["icon"] = "options",
): EditorCommand {
  function run() {
    paneState.setState({ page });
    editor.setState({ pane: "format" });
  }
  return { id: `format.${id}`, label, icon, enabled: hasSelection, run };
}

export const openFormatPane = opener("pane", t.format, "paint");
export const openFillOptions = opener("fillOptions", t.moreFills, "paint", "gradient");
export const openLineOptions = opener("lineOptions", t.moreLines, "paint");
export const openEffectOptions = opener("effectOptions", t.effects, "effects");
export const openSizeOptions = opener("sizeOptions", t.size, "layout", "resize");
