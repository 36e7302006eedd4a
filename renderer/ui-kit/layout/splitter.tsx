import { type KeyboardEvent, type PointerEvent, useRef } from "react";
import { clamp } from "../../../shared/index.ts";
import { classNames, type Styled } from "../class-names.ts";
import { keepFocus } from "../focus.ts";
import styles from "./splitter.module.css";

const KEY_STEP = 16;

interface SplitterProps extends Styled {
  readonly label: string;
  /** The position of the resized pane relative to the splitter. */
  readonly pane: "left" | "right" | "top" | "bottom";
  /** The size of this pane in pixels. */
  readonly value: number;
  readonly min: number;
  readonly max: number;
  readonly onChange: (value: number) => void;
  /** The initial size, which a double click restores. */
  readonly onReset?: () => void;
}

/** The line between two panes of a flex container. */
export function Splitter({ label, pane, value, min, max, onChange, onReset, className, ...rest }: SplitterProps) {
  const vertical = pane === "left" || pane === "right";
  const sign = pane === "left" || pane === "top" ? 1 : -1;
  const grabOffset = useRef(0);
  const along = (event: PointerEvent) => sign * (vertical ? event.clientX : event.clientY);
  const resize = (size: number) => onChange(clamp(Math.round(size), min, max));

  function onKeyDown(event: KeyboardEvent) {
    const [back, forth] = vertical ? ["ArrowLeft", "ArrowRight"] : ["ArrowUp", "ArrowDown"];
    const size = { [back]: value - sign * KEY_STEP, [forth]: value + sign * KEY_STEP, Home: min, End: max }[event.key];
    if (size === undefined) return;
    event.preventDefault();
    resize(size);
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule cannot be dragged
    <div
      role="separator"
      tabIndex={0}
      aria-label={label}
      aria-orientation={vertical ? "vertical" : "horizontal"}
      aria-valuenow={value}
      aria-valuemin={min}
      aria-valuemax={max}
      className={classNames(styles.splitter, className)}
      onKeyDown={onKeyDown}
      onMouseDown={keepFocus}
      onDoubleClick={onReset}
      onPointerDown={(event) => {
        grabOffset.current = value - along(event);
        event.currentTarget.setPointerCapture(event.pointerId);
      }}
      onPointerMove={(event) =>
        event.currentTarget.hasPointerCapture(event.pointerId) && resize(grabOffset.current + along(event))
      }
      {...rest}
    />
  );
}
