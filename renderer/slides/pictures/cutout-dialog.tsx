/** Shows what removing the background would leave, at the tolerance that the person sets. */
import { useDeferredValue, useEffect, useState } from "react";
import type { Bitmap } from "../../../pptx-runtime/paint/index.ts";
import { Dialog, defineMessages, Field, NumberField, Slider } from "../../ui-kit/index.ts";
import { removeBorderBackground } from "./background-removal.ts";
import styles from "./pictures.module.css";
import { drawScaled } from "./pixels.ts";

const t = defineMessages({
  title: ["删除背景", "Remove Background"],
  description: [
    "与图片边缘相连、颜色相近的区域将变为透明，适合背景颜色单一的图片。",
    "Areas that touch the picture's edge and are close to its colour become transparent. It works best on plain backgrounds.",
  ],
  original: ["原图", "Original"],
  result: ["效果预览", "Preview"],
  tolerance: ["容差", "Tolerance"],
  removed: ["将删除 {percent}% 的像素", "{percent}% of the pixels will be removed"],
  nothing: ["未找到可删除的背景，可尝试调高容差。", "No background was found. A higher tolerance may help."],
  everything: ["整张图片都会被删除，请调低容差。", "The whole picture would be removed. Lower the tolerance."],
});

const DEFAULT_TOLERANCE = 20;
const PREVIEW_SIDE_PX = 720;

/** Draws the image without its background, and returns the share of it that was removed. */
export function drawCutout(canvas: HTMLCanvasElement, image: Bitmap, tolerance: number, maxSide?: number): number {
  const ctx = drawScaled(canvas, image, maxSide);
  const pixels = ctx.getImageData(0, 0, canvas.width, canvas.height);
  const { data, removedCount } = removeBorderBackground(pixels, tolerance);
  ctx.putImageData(new ImageData(data, pixels.width), 0, 0);
  return removedCount / (pixels.width * pixels.height);
}

export function CutoutDialog({
  image,
  close,
}: {
  readonly image: Bitmap;
  readonly close: (tolerance: number | undefined) => void;
}) {
  const [tolerance, setTolerance] = useState(DEFAULT_TOLERANCE);
  const previewed = useDeferredValue(tolerance);
  const [original, setOriginal] = useState<HTMLCanvasElement | null>(null);
  const [result, setResult] = useState<HTMLCanvasElement | null>(null);
  const [share, setShare] = useState(0);
  useEffect(() => {
    if (original) drawScaled(original, image, PREVIEW_SIDE_PX);
  }, [original, image]);
  useEffect(() => {
    if (result) setShare(drawCutout(result, image, previewed, PREVIEW_SIDE_PX));
  }, [result, image, previewed]);

  const problem = share === 0 ? t.nothing() : share === 1 ? t.everything() : undefined;
  return (
    <Dialog
      title={t.title()}
      description={t.description()}
      width={720}
      onClose={() => close(undefined)}
      onSubmit={() => close(tolerance)}
      submitLabel={t.title()}
      submitDisabled={problem !== undefined}
    >
      <div className={styles.comparison}>
        <figure>
          <canvas ref={setOriginal} />
          <figcaption>{t.original()}</figcaption>
        </figure>
        <figure>
          <canvas ref={setResult} />
          <figcaption>{t.result()}</figcaption>
        </figure>
      </div>
      <Field label={t.tolerance()} hint={problem ?? t.removed({ percent: Math.ceil(share * 100) })}>
        <Slider value={tolerance} onChange={setTolerance} />
        <NumberField value={tolerance} min={0} max={100} decimals={0} unit="%" width={96} onChange={setTolerance} />
      </Field>
    </Dialog>
  );
}
