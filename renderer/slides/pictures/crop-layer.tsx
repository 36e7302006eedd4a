/** The crop tool on the stage: the whole image, dimmed around the part that stays. */
import { type KeyboardEvent as KeyPress, type PointerEvent as Press, useEffect, useRef } from "react";
import { useStore } from "zustand";
import type { PictureRenderNode, PxRect } from "../../../pptx-runtime/render/portable.ts";
import { defineMessages, followPointer } from "../../ui-kit/index.ts";
import { decodePicture } from "../drawing/index.ts";
import {
  editor,
  type Frame,
  frameOnSlide,
  frameStyle,
  intoFrame,
  type Point,
  reportFailure,
  shownSlide,
  useEditor,
} from "../editor/index.ts";
import { closeCropTool, commitCrop, crop as cropCommand, cropDraft } from "./crop.ts";
import { fullBox, keptBox, movedCrop, NO_CROP, type Side, withinImage } from "./crop-geometry.ts";
import styles from "./pictures.module.css";
import { drawScaled } from "./pixels.ts";
import { selectedPicture } from "./selected-picture.ts";

const t = defineMessages({
  move: ["移动裁剪区域", "Move the crop"],
  lt: ["裁剪左上角", "Crop top left"],
  t: ["裁剪上边", "Crop top"],
  rt: ["裁剪右上角", "Crop top right"],
  r: ["裁剪右边", "Crop right"],
  rb: ["裁剪右下角", "Crop bottom right"],
  b: ["裁剪下边", "Crop bottom"],
  lb: ["裁剪左下角", "Crop bottom left"],
  l: ["裁剪左边", "Crop left"],
});

const HANDLES: readonly (readonly [label: () => string, ...sides: Side[]])[] = [
  [t.move],
  [t.lt, "l", "t"],
  [t.t, "t"],
  [t.rt, "r", "t"],
  [t.r, "r"],
  [t.rb, "r", "b"],
  [t.b, "b"],
  [t.lb, "l", "b"],
  [t.l, "l"],
];

const KEY_STEPS: Readonly<Record<string, Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};
const KEY_STEP_PX = 2;
const SHOWN_SIDE_PX = 2048;

const placed = ({ x, y, w, h }: PxRect) => ({ left: x, top: y, width: w, height: h });

/** Ends the crop tool: Enter and a press elsewhere apply the crop, and Escape leaves the picture as it was. */
function watchForEnd(): () => void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  function onKey(event: KeyboardEvent) {
    if (event.key !== "Enter" && event.key !== "Escape") return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === "Escape") closeCropTool();
    else commitCrop().catch(reportFailure);
  }
  function onPress({ target }: PointerEvent) {
    const isOwn = target instanceof Element && target.closest(`[data-crop], [data-command="${cropCommand.id}"]`);
    if (!isOwn) commitCrop().catch(reportFailure);
  }
  window.addEventListener("keydown", onKey, options);
  window.addEventListener("pointerdown", onPress, options);
  return () => listening.abort();
}

function CropTool({ picture, frame }: { readonly picture: PictureRenderNode; readonly frame: Frame }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const crop = useStore(cropDraft) ?? withinImage(picture.srcRect ?? NO_CROP);
  const full = fullBox(frame, picture.srcRect);
  const kept = keptBox({ ...full, x: 0, y: 0 }, crop);
  useEffect(watchForEnd, []);
  useEffect(() => {
    decodePicture(picture.dataUrl ?? "").then(
      (image) => image && canvas.current && drawScaled(canvas.current, image, SHOWN_SIDE_PX),
      reportFailure,
    );
  }, [picture.dataUrl]);

  /** Moves sides by a distance on the slide. The picture may be turned against that. */
  function move(sides: readonly Side[], by: Point) {
    const [from, to] = [intoFrame(frame, { x: 0, y: 0 }), intoFrame(frame, by)];
    cropDraft.setState(movedCrop(crop, sides, (to.x - from.x) / full.w, (to.y - from.y) / full.h), true);
  }
  function drag(press: Press<HTMLElement>, sides: readonly Side[]) {
    const { zoom } = editor.getState();
    const follow = ({ clientX, clientY }: PointerEvent) =>
      move(sides, { x: (clientX - press.clientX) / zoom, y: (clientY - press.clientY) / zoom });
    followPointer(press, follow);
  }
  function step(event: KeyPress, sides: readonly Side[]) {
    const direction = KEY_STEPS[event.key];
    if (!direction) return;
    event.preventDefault();
    move(sides, { x: direction.x * KEY_STEP_PX, y: direction.y * KEY_STEP_PX });
  }

  return (
    <div style={frameStyle(frame)}>
      <div className={styles.image} style={placed(full)} data-crop="">
        <canvas ref={canvas} />
        <div className={styles.veil}>
          <div style={placed(kept)} />
        </div>
        <div className={styles.kept} style={placed(kept)}>
          {HANDLES.map(([label, ...sides]) => (
            <button
              key={sides.join("")}
              type="button"
              aria-label={label()}
              className={sides.length > 0 ? styles.handle : styles.inside}
              data-sides={sides.join(" ")}
              onPointerDown={(press) => drag(press, sides)}
              onKeyDown={(event) => step(event, sides)}
            />
          ))}
        </div>
      </div>
    </div>
  );
}

export function CropLayer() {
  const croppedId = useEditor(({ tool }) => (tool.kind === "crop" ? tool.sourceId : undefined));
  const picture = useEditor((state) => (croppedId ? selectedPicture(state) : undefined));
  const isOrphan = croppedId !== picture?.sourceId;
  useEffect(() => {
    if (isOrphan) closeCropTool();
  }, [isOrphan]);
  const frame = picture && frameOnSlide(shownSlide(editor.getState()), picture.sourceId);
  return frame && !isOrphan && <CropTool picture={picture} frame={frame} />;
}
