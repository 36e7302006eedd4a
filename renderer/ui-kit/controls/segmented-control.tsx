import type { KeyboardEvent } from "react";
import { classNames } from "../class-names.ts";
import { Icon } from "../icons/icon.tsx";
import { type ControlProps, useNaming } from "./field.tsx";
import { nextEnabledOptionIndex, type Option } from "./options.ts";
import styles from "./segmented-control.module.css";

interface SegmentedControlProps<Value> extends ControlProps {
  /** If an item has an icon, its label is hidden. A `count` above 0 is shown as a dot. */
  readonly items: readonly (Option<Value> & { readonly count?: number })[];
  readonly value: Value | null | undefined;
  readonly onChange: (value: Value) => void;
  readonly itemWidth?: number;
  readonly containerWidth?: number;
}

export function SegmentedControl<Value extends string | number>(props: SegmentedControlProps<Value>) {
  const { items, value, onChange, itemWidth, containerWidth, label, disabled, className, ...rest } = props;
  const selected = items.findIndex((item) => item.value === value);
  function onKeyDown(event: KeyboardEvent<HTMLElement>, from: number) {
    if (event.key !== "ArrowLeft" && event.key !== "ArrowRight") return;
    event.preventDefault();
    const index = nextEnabledOptionIndex(items, from, event.key === "ArrowLeft" ? -1 : 1);
    const next = items[index];
    if (!next) return;
    event.currentTarget.parentElement?.querySelectorAll("button")[index]?.focus();
    onChange(next.value);
  }
  return (
    <div
      role="tablist"
      className={classNames(styles.segments, className)}
      style={{ width: containerWidth }}
      {...useNaming(label)}
      {...rest}
    >
      {items.map((item, index) => (
        <button
          key={item.value}
          type="button"
          role="tab"
          aria-selected={index === selected}
          aria-label={item.icon && item.label}
          title={item.icon && item.label}
          tabIndex={index === selected || selected < 0 ? 0 : -1}
          disabled={disabled || item.disabled}
          className={styles.segment}
          style={{ width: itemWidth ?? (item.icon && 32) }}
          onClick={() => onChange(item.value)}
          onKeyDown={(event) => onKeyDown(event, index)}
        >
          {item.icon ? <Icon name={item.icon} /> : item.label}
          {(item.count ?? 0) > 0 && <span className={styles.dot} />}
        </button>
      ))}
    </div>
  );
}
