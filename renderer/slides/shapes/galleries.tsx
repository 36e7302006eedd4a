/** Choosing what the next press on the stage draws. */
import { defineMessages, type GallerySection, type RibbonGallery } from "../../ui-kit/index.ts";
import {
  commitTransientEdits,
  type EditorCommand,
  type EditorState,
  editor,
  NOTHING_SELECTED,
  ON_SLIDE,
  setStatus,
} from "../editor/index.ts";
import { LINE_GROUP, PRESET_GROUPS, type ShapeGroup } from "./catalogue.ts";
import { ShapePreview } from "./preview.tsx";

const t = defineMessages({
  shapes: ["形状", "Shapes"],
  textBox: ["文本框", "Text Box"],
  howToDraw: ["在幻灯片上单击或拖动以绘制，按 Esc 取消", "Click or drag on the slide to draw; Esc cancels"],
});

function sectionOf({ title, labels }: ShapeGroup): GallerySection {
  const items = Object.entries(labels).map(([id, label]) => ({ id, label, preview: <ShapePreview shape={id} /> }));
  return { title, items };
}

export const PRESET_SECTIONS = PRESET_GROUPS.map(sectionOf);
const ALL_SECTIONS = [sectionOf(LINE_GROUP), ...PRESET_SECTIONS];

export const SHAPE_GRID = { columns: 12, itemWidth: 26, itemHeight: 26 } as const;

function armedShape({ tool }: EditorState): string | undefined {
  return tool.kind === "insert" ? tool.shape : undefined;
}

function arm(shape: string): void {
  void commitTransientEdits();
  editor.setState({ ...NOTHING_SELECTED, tool: { kind: "insert", shape } });
  const hint = t.howToDraw();
  setStatus(hint);
  const stopWatching = editor.subscribe((state) => {
    if (armedShape(state)) return;
    stopWatching();
    if (state.status === hint) setStatus("");
  });
}

export const shapeGallery: RibbonGallery<EditorState> = {
  kind: "gallery",
  label: t.shapes,
  icon: "shapes",
  ...ON_SLIDE,
  ...SHAPE_GRID,
  sections: () => ALL_SECTIONS,
  selected: armedShape,
  pick: arm,
};

export const drawTextBox: EditorCommand = {
  id: "insert.textBox",
  label: t.textBox,
  icon: "textBox",
  ...ON_SLIDE,
  checked: (state) => armedShape(state) === "textbox",
  run: (state) => (armedShape(state) === "textbox" ? editor.setState({ tool: { kind: "select" } }) : arm("textbox")),
};
