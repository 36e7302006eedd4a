import { clamp, roundTo } from "../../../shared/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { type EditorCommand, editor } from "../editor/index.ts";

const t = defineMessages({
  zoomIn: ["放大", "Zoom In"],
  zoomOut: ["缩小", "Zoom Out"],
  fit: ["适应窗口", "Fit to Window"],
});

export const MIN_ZOOM = 0.25;
export const MAX_ZOOM = 3;
const STEP = 0.1;

export function setZoom(zoom: number): void {
  editor.setState({ zoom: clamp(roundTo(zoom, 2), MIN_ZOOM, MAX_ZOOM), fitsWindow: false });
}

export const zoomIn: EditorCommand = {
  id: "view.zoomIn",
  label: t.zoomIn,
  icon: "zoomIn",
  keys: ["Mod++", "Mod+="],
  enabled: (state) => state.zoom < MAX_ZOOM,
  run: (state) => setZoom(state.zoom + STEP),
};

export const zoomOut: EditorCommand = {
  id: "view.zoomOut",
  label: t.zoomOut,
  icon: "zoomOut",
  keys: ["Mod+-"],
  enabled: (state) => state.zoom > MIN_ZOOM,
  run: (state) => setZoom(state.zoom - STEP),
};

export const fitToWindow: EditorCommand = {
  id: "view.fit",
  label: t.fit,
  icon: "fit",
  keys: ["Mod+0"],
  run: () => editor.setState({ fitsWindow: true }),
};
