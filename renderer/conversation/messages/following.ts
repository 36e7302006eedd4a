/** Whether the list keeps its end in sight. It does until the person leaves the end, and again once they are back. */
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
      // When rows shrink, the position moves up by itself.
      const moved = top - last.top + Math.max(0, last.height - height);
      const distance = height - clientHeight - top;
      if (moved < -1 && distance > 1) setFollowing(false);
      else if (top > last.top && distance <= NEAR_END) setFollowing(true);
      last = { top, height };
    };
    // A stream may add more in a frame than a gentle turn of the wheel takes away.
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
