import { useLayoutEffect } from "react";
import { LruCache } from "../../../shared/index.ts";

/** The first block that begins in the visible area, and its distance from the top. */
interface Place {
  readonly block: number;
  readonly offset: number;
}

const places = new LruCache<string, Place>(50);

const blocksOf = (scroller: HTMLElement) => [...scroller.querySelectorAll("[data-markdown] > *")];
const offsetIn = (scroller: HTMLElement, block: Element) =>
  block.getBoundingClientRect().top - scroller.getBoundingClientRect().top;

function placeIn(scroller: HTMLElement): Place {
  const offsets = blocksOf(scroller).map((block) => offsetIn(scroller, block));
  const below = offsets.findIndex((offset) => offset >= 0);
  const block = below < 0 ? offsets.length - 1 : below;
  return { block, offset: offsets[block] ?? 0 };
}

/** Keeps the place until the reader scrolls, since pictures and diagrams change their size when they are loaded. */
function hold(scroller: HTMLElement, place: Place): () => void {
  const observer = new ResizeObserver(() => {
    const block = blocksOf(scroller)[place.block];
    if (block) scroller.scrollBy(0, offsetIn(scroller, block) - place.offset);
  });
  for (const content of scroller.children) observer.observe(content);
  const listening = new AbortController();
  const release = () => {
    observer.disconnect();
    listening.abort();
  };
  for (const type of ["wheel", "pointerdown", "focusin"])
    scroller.addEventListener(type, release, { signal: listening.signal, passive: true });
  return release;
}

/**
 * Restores the reading position of a report when the reader returns from a source or an inference, which open in other
 * tabs.
 */
export function useReadingPlace(scroller: HTMLElement | null, path: string): void {
  useLayoutEffect(() => {
    if (!scroller) return;
    const place = places.get(path);
    const release = place && hold(scroller, place);
    return () => {
      release?.();
      if (scroller.isConnected) places.set(path, placeIn(scroller));
    };
  }, [scroller, path]);
}
