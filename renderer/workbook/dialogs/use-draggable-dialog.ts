import { type CSSProperties, type PointerEvent, useLayoutEffect, useRef, useState } from "react";
import { clamp } from "../../../shared/index.ts";

interface Drag {
  readonly x: number;
  readonly y: number;
  readonly left: number;
  readonly top: number;
}

/** A card that people move by its header, within the window. Its first field has the focus when it appears. */
export function useDraggableDialog() {
  const card = useRef<HTMLDivElement>(null);
  const drag = useRef<Drag>(null);
  const [position, setPosition] = useState<CSSProperties>();
  useLayoutEffect(() => card.current?.querySelector("input")?.focus(), []);

  function end(): void {
    drag.current = null;
  }
  const header = {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const onButton = event.target instanceof Element && event.target.closest("button");
      if (event.button !== 0 || onButton || !card.current) return;
      const { left, top } = card.current.getBoundingClientRect();
      drag.current = { x: event.clientX, y: event.clientY, left, top };
      event.currentTarget.setPointerCapture(event.pointerId);
    },
    onPointerMove({ clientX, clientY }: PointerEvent<HTMLElement>) {
      const start = drag.current;
      if (!start || !card.current) return;
      const { width, height } = card.current.getBoundingClientRect();
      setPosition({
        left: clamp(start.left + clientX - start.x, 0, window.innerWidth - width),
        top: clamp(start.top + clientY - start.y, 0, window.innerHeight - height),
        transform: "none",
      });
    },
    onPointerUp(event: PointerEvent<HTMLElement>) {
      end();
      event.currentTarget.releasePointerCapture(event.pointerId);
    },
    onLostPointerCapture: end,
  };
  return { card, position, header };
}
