import { type RefObject, useLayoutEffect, useMemo, useRef } from "react";
import type { PaintOptions } from "../../../../pptx-runtime/paint/index.ts";
import type { RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { currentLanguage } from "../../../ui-kit/index.ts";
import { useDrawingRevision } from "../../drawing/index.ts";
import { useEditor } from "../../editor/index.ts";
import { promptOf } from "../rules/prompts.ts";
import styles from "../stage.module.css";
import { useStage } from "../store.ts";
import type { View } from "../use-view.ts";
import { SlideScene } from "./slide-scene.ts";

interface SceneCanvasProps {
  readonly slide: RenderSlide;
  readonly view: View;
  /** Gets the scene, which tells what the pointer is on. */
  readonly scene: RefObject<SlideScene | null>;
}

export function SceneCanvas({ slide, view, scene }: SceneCanvasProps) {
  const container = useRef<HTMLDivElement>(null);
  const draft = useStage((state) => state.draft);
  const editedText = useEditor((state) => state.editingCell ?? state.editing ?? undefined);
  const revision = useDrawingRevision(slide);
  const language = currentLanguage();
  // biome-ignore lint/correctness/useExhaustiveDependencies: pictures, fonts and prompts change behind the painter
  const options = useMemo((): PaintOptions => ({ editedText, promptOf }), [editedText, revision, language]);

  useLayoutEffect(() => {
    const made = container.current && new SlideScene(container.current);
    scene.current = made;
    return () => made?.destroy();
  }, [scene]);
  useLayoutEffect(() => scene.current?.show(draft ?? slide, slide, view, options));

  return <div ref={container} className={styles.scene} aria-hidden />;
}
