import { useSyncExternalStore } from "react";
import { useStoredSize } from "../editor/index.ts";

const WIDTH = { key: "quorvel-slides-strip-width", initial: 208, min: 140, max: 360 };
/** The width of the strip in a small window, as beside a conversation. The slide itself comes first there. */
const NARROW_WIDTH = { key: "quorvel-slides-strip-width-narrow", initial: 120, min: 104, max: 200 };
const narrow = matchMedia("(max-width: 599px)");

function onNarrowChange(listen: () => void): () => void {
  narrow.addEventListener("change", listen);
  return () => narrow.removeEventListener("change", listen);
}

export function useStripWidth(): ReturnType<typeof useStoredSize> {
  const isNarrow = useSyncExternalStore(onNarrowChange, () => narrow.matches);
  const [wide, small] = [useStoredSize(WIDTH), useStoredSize(NARROW_WIDTH)];
  return isNarrow ? small : wide;
}
