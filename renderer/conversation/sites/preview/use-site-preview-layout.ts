import { useLayoutEffect, useRef, useState } from "react";
import { z } from "zod";
import { clamp } from "../../../../shared/index.ts";
import { storedState } from "../../base/index.ts";

const MIN_LIST_PX = 360;
const MIN_PREVIEW_PX = 400;
const USUAL_SHARE = 0.55;

/** The width that the person has chosen. Until then, the preview gets a share of the room. */
const usePreferred = storedState("quorvel:site-preview-width", z.object({ width: z.number().optional() }), {});

/** The width of the preview beside the list. If there isn't enough room for both, it covers the list. */
export function useSitePreviewLayout() {
  const containerRef = useRef<HTMLDivElement>(null);
  const [room, setRoom] = useState(0);
  const { width: preferred } = usePreferred();
  useLayoutEffect(() => {
    const measure = () => setRoom(containerRef.current?.clientWidth ?? 0);
    const observer = new ResizeObserver(measure);
    if (containerRef.current) observer.observe(containerRef.current);
    measure();
    return () => observer.disconnect();
  }, []);
  const max = room - MIN_LIST_PX;
  return {
    containerRef,
    layout: {
      covers: max < MIN_PREVIEW_PX,
      width: clamp(preferred ?? Math.round(room * USUAL_SHARE), MIN_PREVIEW_PX, Math.max(max, MIN_PREVIEW_PX)),
      min: MIN_PREVIEW_PX,
      max,
    },
    resize: (width: number) => usePreferred.setState({ width }),
    resetWidth: () => usePreferred.setState({}, true),
  };
}
