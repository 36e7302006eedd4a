/** The visible area of the stage: its size, the zoom that fits it, and the position of the slide in it. */
import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from "react";
import { clamp } from "../../../shared/index.ts";
import { editor, type Point, useEditor } from "../editor/index.ts";
import { MAX_ZOOM, setZoom } from "../view/zoom.ts";

/** The window onto the slide in screen pixels. `x` and `y` are the place of the slide's corner. */
export interface View extends Point {
  readonly width: number;
  readonly height: number;
  readonly zoom: number;
}

/** The margin around the slide. It has room for the handles of an element that fills the slide. */
export const STAGE_MARGIN_PX = 32;

/**
 * The smallest zoom at which a slide is fitted to the window. People can't choose one so small, but the slide has to
 * fit between the panes of a small window, too.
 */
const MIN_FITTING_ZOOM = 0.05;

const NO_VIEW: View = { x: 0, y: 0, width: 0, height: 0, zoom: 1 };

export function useView(viewport: RefObject<HTMLElement | null>, widthPx: number, heightPx: number) {
  const zoom = useEditor((state) => state.zoom);
  const fitsWindow = useEditor((state) => state.fitsWindow);
  const [view, setView] = useState(NO_VIEW);
  const latest = useRef(view);
  /** The point of the window that the next change of zoom leaves in place. Without one, that is its centre. */
  const anchor = useRef<Point | undefined>(undefined);

  useLayoutEffect(() => {
    const element = viewport.current;
    if (!element) return;
    const corner = (room: number, length: number) => Math.max(STAGE_MARGIN_PX, Math.round((room - length * zoom) / 2));
    const measure = () => {
      const { clientWidth: width, clientHeight: height, scrollLeft, scrollTop } = element;
      if (width === 0 || height === 0) return;
      const room = (length: number) => length - 2 * STAGE_MARGIN_PX;
      const fit = Math.min(room(element.offsetWidth) / widthPx, room(element.offsetHeight) / heightPx);
      const fitting = clamp(Math.floor(fit * 100) / 100, MIN_FITTING_ZOOM, MAX_ZOOM);
      if (fitsWindow && fitting !== zoom) return editor.setState({ zoom: fitting });
      const [x, y] = [corner(width, widthPx) - scrollLeft, corner(height, heightPx) - scrollTop];
      latest.current = { x, y, width, height, zoom };
      setView(latest.current);
    };

    const before = latest.current;
    if (before.zoom !== zoom) {
      const { x, y } = anchor.current ?? { x: before.width / 2, y: before.height / 2 };
      element.scrollTo(
        corner(element.clientWidth, widthPx) + ((x - before.x) / before.zoom) * zoom - x,
        corner(element.clientHeight, heightPx) + ((y - before.y) / before.zoom) * zoom - y,
      );
    }
    anchor.current = undefined;
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    element.addEventListener("scroll", measure);
    return () => {
      observer.disconnect();
      element.removeEventListener("scroll", measure);
    };
  }, [viewport, widthPx, heightPx, zoom, fitsWindow]);

  const zoomAt = useCallback((point: Point, factor: number) => {
    anchor.current = point;
    setZoom(editor.getState().zoom * factor);
  }, []);

  return { view, zoomAt };
}
