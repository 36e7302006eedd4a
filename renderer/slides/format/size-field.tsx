/** The selection's frames, as numbers that can be typed. */
import { NumberField } from "../../ui-kit/index.ts";
import { framesOf, mapFrames, placeElements } from "../arrange/index.ts";
import {
  type EditorState,
  editor,
  type Frame,
  reportFailure,
  selectedNodes,
  shownSlide,
  useEditor,
} from "../editor/index.ts";
import { cmToPx, pxToCm } from "./lengths.ts";
import { paneState } from "./pane-state.ts";
import { isPicture } from "./targets.ts";
import { t } from "./texts.ts";

/** The longest side that can be entered, about that of the largest slide which the format allows. */
const MAX_CM = 142;

export function changeFrames(change: (frame: Frame) => Frame): void {
  const state = editor.getState();
  placeElements(mapFrames(framesOf(shownSlide(state), state.selectedIds), change)).catch(reportFailure);
}

/** A value that all selected frames share. Null if they differ. */
export function useFrameValue(key: "x" | "y" | "w" | "h" | "rotationDeg"): number | null {
  return useEditor((state) => {
    const [first, ...rest] = Array.from(framesOf(shownSlide(state), state.selectedIds).values(), (frame) => frame[key]);
    return first !== undefined && rest.every((value) => Math.abs(value - first) < 0.01) ? first : null;
  });
}

export function keepsProportions(state: EditorState): boolean {
  return paneState.getState().keepsProportions ?? selectedNodes(state).every(isPicture);
}

function withLength(frame: Frame, key: "x" | "y" | "w" | "h", px: number): Frame {
  const scales = (key === "w" || key === "h") && frame[key] > 0 && keepsProportions(editor.getState());
  return scales
    ? { ...frame, w: (frame.w * px) / frame[key], h: (frame.h * px) / frame[key] }
    : { ...frame, [key]: px };
}

export function LengthField({ of, width }: { readonly of: "x" | "y" | "w" | "h"; readonly width?: number }) {
  const px = useFrameValue(of);
  return (
    <NumberField
      value={px === null ? null : pxToCm(px)}
      min={of === "w" || of === "h" ? 0.01 : -MAX_CM}
      max={MAX_CM}
      step={0.1}
      unit={t.cm()}
      width={width}
      onChange={(cm) => changeFrames((frame) => withLength(frame, of, cmToPx(cm)))}
    />
  );
}
