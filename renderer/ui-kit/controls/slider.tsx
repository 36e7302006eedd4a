import { Slider as Base } from "@base-ui/react/slider";
import { useState } from "react";
import { classNames } from "../class-names.ts";
import { type ControlProps, useNaming } from "./field.tsx";
import styles from "./slider.module.css";

interface SliderProps extends ControlProps {
  readonly value: number;
  /** Called for each movement of the thumb. */
  readonly onChange?: (value: number) => void;
  /** Called once when the thumb is released. This is for changes that are an undo step. */
  readonly onCommit?: (value: number) => void;
  readonly min?: number;
  readonly max?: number;
  readonly step?: number;
  /** The step for Page Up and Page Down, and for the arrow keys with Shift. */
  readonly largeStep?: number;
}

export function Slider({ value, onChange, onCommit, label, className, ...rest }: SliderProps) {
  const [dragged, setDragged] = useState<number>();
  return (
    <Base.Root
      value={dragged ?? value}
      onValueChange={(next) => {
        setDragged(next);
        onChange?.(next);
      }}
      onValueCommitted={(next) => {
        setDragged(undefined);
        onCommit?.(next);
      }}
      className={classNames(styles.slider, className)}
      {...rest}
    >
      <Base.Control className={styles.control}>
        <Base.Track className={styles.track}>
          <Base.Indicator className={styles.filled} />
          <Base.Thumb className={styles.thumb} {...useNaming(label)} />
        </Base.Track>
      </Base.Control>
    </Base.Root>
  );
}
