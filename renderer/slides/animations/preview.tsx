/** Previews, which play over the slide on the stage. */
import { type ReactNode, useEffect, useState } from "react";
import { createStore, useStore } from "zustand";
import type { AnimationInput, RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { api, askSlide, currentSlide, type EditorState, editor, placeOf, useEditor } from "../editor/index.ts";
import styles from "./animations.module.css";
import { AnimatedSlideView } from "./playing/animated-slide-view.tsx";
import { buildAnimationSteps } from "./playing/timeline.ts";
import { t } from "./texts.ts";

const PAUSE_BEFORE_STEP_MS = 350;
const PAUSE_AT_END_MS = 600;

interface PreviewRoom {
  readonly slide: RenderSlide;
  readonly width: number;
  readonly pixelWidth: number;
}

type Preview = (room: PreviewRoom, done: () => void) => ReactNode;

const preview = createStore<{ take: number; show: Preview | null }>(() => ({ take: 0, show: null }));
const endPreview = () => preview.setState({ show: null });

/** Starts a preview, unless another slide has been chosen meanwhile. */
export function startPreview(slideIndex: number, show: Preview): void {
  if (slideIndex === editor.getState().current) preview.setState(({ take }) => ({ take: take + 1, show }));
}

/** Previews the animations of the elements named, or else of the whole slide. */
export async function previewAnimations(state: EditorState, sourceIds?: readonly string[]): Promise<void> {
  const slideId = currentSlide(state)?.slideId;
  const all = await askSlide(slideId, api.getAnimations);
  const items = all?.filter(({ sourceId }) => sourceIds?.includes(sourceId) ?? true) ?? [];
  if (items.length === 0) return;
  startPreview(placeOf(slideId), (room, done) => <AnimationPreview room={room} items={items} onDone={done} />);
}

export function PreviewLayer() {
  const { take, show } = useStore(preview);
  const slide = useEditor(currentSlide);
  const zoom = useEditor((state) => state.zoom);
  useEffect(
    () =>
      editor.subscribe((now, before) => {
        if ((["current", "documentKey", "master", "editing"] as const).some((key) => now[key] !== before[key]))
          endPreview();
      }),
    [],
  );
  const isShown = show !== null;
  useEffect(() => {
    if (!isShown) return;
    addEventListener("pointerdown", endPreview, true);
    return () => removeEventListener("pointerdown", endPreview, true);
  }, [isShown]);
  if (!show || !slide) return null;
  const room = { slide, width: slide.widthPx, pixelWidth: slide.widthPx * Math.min(zoom, 2) * devicePixelRatio };
  const label = t.paneAnimClickToEnd();
  return (
    <button
      key={take}
      type="button"
      className={`anim-preview-overlay ${styles.preview}`}
      title={label}
      aria-label={label}
      onClick={endPreview}
    >
      {show(room, endPreview)}
    </button>
  );
}

interface AnimationPreviewProps {
  readonly room: PreviewRoom;
  readonly items: readonly AnimationInput[];
  readonly onDone: () => void;
}

function AnimationPreview({ room, items, onDone }: AnimationPreviewProps) {
  const [steps] = useState(() => buildAnimationSteps(items));
  const [{ played, playing }, setMoment] = useState({ played: 0, playing: false });
  useEffect(() => {
    if (playing) return;
    const timer = steps[played]
      ? setTimeout(() => setMoment({ played, playing: true }), PAUSE_BEFORE_STEP_MS)
      : setTimeout(onDone, PAUSE_AT_END_MS);
    return () => clearTimeout(timer);
  }, [steps, played, playing, onDone]);
  const onStepEnd = () => setMoment({ played: played + 1, playing: false });
  return <AnimatedSlideView {...room} {...{ steps, played, playing, onStepEnd }} />;
}
