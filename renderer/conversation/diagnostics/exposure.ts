import { useEffect, useRef } from "react";
import { trackAnalyticsEvent } from "./analytics.ts";

/** A card must be visible for this long to count as seen, and not only scroll by. */
const SEEN_MS = 500;

/**
 * Calls `onExposed` once half of the element has been visible for a moment. Returns a function that ends the watching.
 */
export function watchExposure(element: Element, onExposed: () => void): () => void {
  if (typeof IntersectionObserver === "undefined") return () => {};
  let timer: ReturnType<typeof setTimeout> | undefined;
  function stop(): void {
    clearTimeout(timer);
    observer.disconnect();
  }
  function onSeen(): void {
    stop();
    onExposed();
  }
  const observer = new IntersectionObserver(
    (changes) => {
      clearTimeout(timer);
      if (changes.at(-1)?.isIntersecting) timer = setTimeout(onSeen, SEEN_MS);
    },
    { threshold: 0.5 },
  );
  observer.observe(element);
  return stop;
}

/** Reports once that a card was seen. Gives the `ref` for the card's element. */
export function useTrackExposure<Card extends Element>(contentType: string, contentKey: string) {
  const card = useRef<Card>(null);
  const isExposed = useRef(false);
  useEffect(() => {
    if (!card.current || isExposed.current) return undefined;
    return watchExposure(card.current, () => {
      isExposed.current = true;
      const properties = { content_type: contentType, content_id: contentKey };
      trackAnalyticsEvent({ event_name: "contentExposed", element_type: "card", properties });
    });
  }, [contentType, contentKey]);
  return card;
}
