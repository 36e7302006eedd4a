/**
 * Decides whether the list follows its end as messages grow. It stops when the person scrolls up, and starts again when
 * they are back at the end.
 */
import { type RefObject, useEffect, useState } from "react";
import { SUPPRESS_SCROLL_FOLLOW } from "./disclosure.ts";

const NEAR_END = 24;

export function useFollowing(scroller: RefObject<HTMLElement | null>): readonly [boolean, (on: boolean) => void] {
  const [following, setFollowing] = useState(true);
  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    let last = { top: element.scrollTop, height: element.scrollHeight };
    const onScroll = () => {
      const { scrollTop: top, scrollHeight: height, clientHeight } = element;
      // When rows above shrink, the browser reduces the scroll position by itself. That doesn't count as scrolling.
      const moved = top - last.top + Math.max(0, last.height - height);
      const distance = height - clientHeight - top;
      if (moved < -1 && distance > 1) setFollowing(false);
      else if (top > last.top && distance <= NEAR_END) setFollowing(true);
      last = { top, height };
    };
    // A stream may add more height per frame than a slow turn of the wheel scrolls up, so scroll events alone would
    // miss it.
    const onWheel = ({ deltaY }: WheelEvent) => deltaY < 0 && element.scrollTop > 0 && setFollowing(false);
    const listening = new AbortController();
    const options = { passive: true, signal: listening.signal };
    element.addEventListener("scroll", onScroll, options);
    element.addEventListener("wheel", onWheel, options);
    window.addEventListener(SUPPRESS_SCROLL_FOLLOW, () => setFollowing(false), options);
    return () => listening.abort();
  }, [scroller]);
  return [following, setFollowing];
}
