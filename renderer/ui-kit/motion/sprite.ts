import { watchVisibility } from "./visibility.ts";

const FRAME_MS = 1000 / 15;

/** Runs the keyframes frame by frame, for ever, but only while `watched` is in sight. Returns how to stop. */
export function playSpriteWhileVisible(
  element: Element,
  keyframes: Keyframe[],
  frameCount: number,
  watched = element,
): (() => void) | undefined {
  if (typeof element.animate !== "function") return undefined;
  const frames = Math.max(1, frameCount);
  const timing = { duration: frames * FRAME_MS, easing: `steps(${frames}, jump-end)`, iterations: Infinity };
  const animation = element.animate(keyframes, timing);
  animation.pause();
  animation.currentTime = 0;
  const stopWatching = watchVisibility(watched, (isVisible) => {
    if (!isVisible) return animation.cancel();
    animation.play();
    // All sprites then change their frames at the same moments, and the page is drawn once for them.
    animation.startTime = Math.floor(performance.now() / FRAME_MS) * FRAME_MS;
  });
  return () => {
    stopWatching();
    animation.cancel();
  };
}
