/** A chart, picture or shape in its place over the grid: selected, moved, resized, and opened for editing. */
import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { EMU_PER_PX } from "../../../../shared/index.ts";
import type { VisualObject } from "../../../../shared/workbook/index.ts";
import { classNames, isComposing, type TypingHost, typingContext } from "../../../ui-kit/index.ts";
import { view } from "../../view/index.ts";
import { pointedPart } from "../charts/pointed-part.ts";
import { deleteVisual, moveVisual } from "../editing/visual-changes.ts";
import { CORNERS, draggedBox, type FrameDrag, mirroredDrag, startFrameDrag } from "./frame-drag.ts";
import { anchorOfBox, type Box } from "./placement.ts";
import type { Surface } from "./surface.ts";
import { selectVisual, visualStore } from "./visual-store.ts";

interface Props {
  readonly visual: VisualObject;
  /** The frame's box before its rotation, in the sheet's pixels. */
  readonly box: Box;
  readonly surface: Surface;
  readonly isSelected: boolean;
  /** True while the object's text is edited. */
  readonly isTyping: boolean;
  readonly label: string;
  readonly children: (size: Pick<Box, "width" | "height">) => ReactNode;
  readonly onEdit?: (() => void) | undefined;
  /** Called with typed text while the object itself is selected. Undefined for objects without text. */
  readonly onTyped?: ((text: string) => void) | undefined;
  readonly onContextMenu: (place: { readonly x: number; readonly y: number }) => void;
}

const ARROWS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/**
 * The box of an object before its rotation. If it is rotated by about 90°, the file has the box with swapped
 * proportions.
 */
export function uprightBox(box: Box, rotation = 0): Box {
  const turned = ((rotation % 180) + 180) % 180;
  if (turned < 45 || turned >= 135) return box;
  const { left, top, width, height } = box;
  return { left: left + (width - height) / 2, top: top + (height - width) / 2, width: height, height: width };
}

/** Receives typed text for a selected object, also from an input method. */
function useTypedText(frame: RefObject<TypingHost | null>, hasKeys: boolean, onTyped: Props["onTyped"]): void {
  const tell = useRef(onTyped);
  tell.current = onTyped;
  const isInvited = hasKeys && onTyped !== undefined;
  useLayoutEffect(() => {
    const host = frame.current;
    if (!host || !isInvited) return;
    host.editContext = typingContext({
      onComposing(composed) {
        visualStore.setState({ composed });
        return host.getBoundingClientRect();
      },
      onTyped(text) {
        visualStore.setState({ composed: "" });
        if (text.trim()) tell.current?.(text);
      },
    });
    return () => {
      host.editContext = null;
    };
  }, [frame, isInvited]);
}

export function VisualFrame(props: Props) {
  const { visual, box, surface, isSelected, isTyping, label, children, onEdit, onTyped, onContextMenu } = props;
  const [drag, setDrag] = useState<FrameDrag>();
  const frame = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!isSelected) return;
    // The focus moves in the next frame, since a closing dialog returns it first.
    const later = requestAnimationFrame(() => {
      if (!visualStore.getState().typing) frame.current?.focus({ preventScroll: true });
    });
    return () => cancelAnimationFrame(later);
  }, [isSelected]);
  useTypedText(frame, isSelected && !isTyping, onTyped);
  const keepsRatio = visual.kind === "image";
  const inSheet = (moved: FrameDrag): FrameDrag => {
    const { corner, dx, dy } = surface.isMirrored ? mirroredDrag(moved) : moved;
    return { ...moved, corner, dx: dx / surface.zoom, dy: dy / surface.zoom };
  };
  const shown = drag ? draggedBox(box, inSheet(drag), keepsRatio) : box;

  const place = (next: Box) => {
    const bounds = uprightBox(next, visual.rotation);
    const frameSize = { width: Math.round(next.width * EMU_PER_PX), height: Math.round(next.height * EMU_PER_PX) };
    moveVisual(view, visual, anchorOfBox(surface.lines, bounds), frameSize);
  };

  function press(event: KeyboardEvent): void {
    if (isComposing(event.nativeEvent) || event.target !== event.currentTarget) return;
    const arrow = ARROWS[event.key];
    if (arrow) {
      const step = event.ctrlKey || event.metaKey ? 1 : 10;
      const across = surface.isMirrored ? -arrow[0] : arrow[0];
      place({ ...box, left: Math.max(0, box.left + across * step), top: Math.max(0, box.top + arrow[1] * step) });
    } else if (event.key === "Delete" || event.key === "Backspace") deleteVisual(view, visual);
    else if (event.key === "Escape") {
      selectVisual(undefined);
      surface.canvas.focus();
    } else if (event.key === "Enter" && onEdit) onEdit();
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a frame is no part of a form
    <div
      ref={frame}
      role="group"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: keys move and delete it
      tabIndex={0}
      aria-label={label}
      aria-current={isSelected}
      data-visual={visual.id}
      className={classNames("visual-frame", `visual-${visual.kind}`, isSelected && "selected")}
      style={{
        left: shown.left,
        top: shown.top,
        width: shown.width,
        height: shown.height,
        rotate: visual.rotation ? `${surface.isMirrored ? -visual.rotation : visual.rotation}deg` : undefined,
      }}
      onPointerDown={(event) => {
        // The first click selects the whole chart, and later ones its parts.
        selectVisual(visual.id, isSelected ? pointedPart(event.target, visualStore.getState().element) : undefined);
        startFrameDrag(event, {
          onResize: setDrag,
          onEnd(end) {
            setDrag(undefined);
            if (end) place(draggedBox(box, inSheet(end), keepsRatio));
          },
        });
      }}
      onDoubleClick={(event) => {
        event.stopPropagation();
        onEdit?.();
      }}
      onContextMenu={(event) => {
        event.preventDefault();
        event.stopPropagation();
        selectVisual(visual.id);
        onContextMenu({ x: event.clientX, y: event.clientY });
      }}
      // Text of an input method is inserted at the caret, which would still be in a cell.
      onFocus={({ target, currentTarget }) => target === currentTarget && getSelection()?.removeAllRanges()}
      onKeyDown={press}
    >
      {/* Screen readers only read the label, since the texts of the drawing have no meaningful order. */}
      <div aria-hidden={!isTyping} className="visual-drawing">
        {children(shown)}
      </div>
      {isSelected && CORNERS.map((corner) => <span key={corner} className="visual-handle" data-corner={corner} />)}
    </div>
  );
}
