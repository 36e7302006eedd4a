import { type KeyboardEvent, useRef, useState } from "react";
import { clamp, roundTo } from "../../../shared/index.ts";
import { classNames } from "../class-names.ts";
import { isComposing } from "../commands/keys.ts";
import { keepFocus, returnFocus } from "../focus.ts";
import { Icon } from "../icons/icon.tsx";
import { t } from "../texts.ts";
import { type ControlProps, fixedWidth, useNaming } from "./field.tsx";
import styles from "./input.module.css";

interface NumberFieldProps extends ControlProps {
  /** Null is shown as an empty field. It stands for a selection with different values. */
  readonly value: number | null;
  /** Called on Enter, when the focus leaves the field, and after each step, but not for invalid text. */
  readonly onChange: (value: number) => void;
  /** Whether the field can be empty. Otherwise, an empty field gets its last number again. */
  readonly onClear?: () => void;
  readonly min?: number;
  readonly max?: number;
  readonly step?: number;
  readonly decimals?: number;
  readonly unit?: string;
  readonly width?: number;
  readonly placeholder?: string;
}

/** Reads full-width digits and the full stop that Chinese input methods type, and ignores a unit. */
function parseNumber(text: string): number {
  return Number.parseFloat(text.normalize("NFKC").replace("。", "."));
}

export function NumberField(props: NumberFieldProps) {
  const { value, onChange, onClear, min, max, step = 1, decimals = 2, unit, width, disabled } = props;
  const [draft, setDraft] = useState<string>();
  // Returning the focus causes a blur event before the field is rendered again. It must not submit the value a second
  // time.
  const pending = useRef(false);
  const shown = value === null ? null : roundTo(value, decimals);

  function commit(typed: number) {
    pending.current = false;
    setDraft(undefined);
    if (!Number.isFinite(typed)) return;
    const next = clamp(roundTo(typed, decimals), min ?? -Infinity, max ?? Infinity);
    if (next !== shown) onChange(next);
  }
  function commitDraft() {
    if (!pending.current) return;
    commit(parseNumber(draft ?? ""));
    if (!draft?.trim()) onClear?.();
  }
  const stepBy = (steps: number) => commit((draft === undefined ? (shown ?? 0) : parseNumber(draft)) + steps * step);

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    if (isComposing(event.nativeEvent)) return;
    if (event.key === "ArrowUp" || event.key === "ArrowDown") {
      event.preventDefault();
      stepBy((event.key === "ArrowUp" ? 1 : -1) * (event.shiftKey ? 10 : 1));
    } else if (event.key === "Enter") {
      // In a form, Enter also confirms it. Elsewhere, the event is stopped, since it would insert a line break in the
      // document after the focus has moved.
      if (!event.currentTarget.form) event.preventDefault();
      returnFocus();
      commitDraft();
    } else if (event.key === "Escape" && draft !== undefined) {
      event.stopPropagation();
      commit(Number.NaN);
    }
  }

  const stepper = { type: "button", tabIndex: -1, disabled, className: styles.side, onMouseDown: keepFocus } as const;
  return (
    <span className={classNames(styles.number, props.className)} style={fixedWidth(width)}>
      <input
        role="spinbutton"
        inputMode="decimal"
        autoComplete="off"
        aria-valuenow={shown ?? undefined}
        aria-valuemin={min}
        aria-valuemax={max}
        {...useNaming(props.label)}
        className={styles.bare}
        data-testid={props["data-testid"]}
        disabled={disabled}
        placeholder={props.placeholder}
        value={draft ?? shown ?? ""}
        onChange={(event) => {
          pending.current = true;
          setDraft(event.target.value);
        }}
        onFocus={(event) => event.target.select()}
        onBlur={commitDraft}
        onKeyDown={onKeyDown}
      />
      {unit && <span className={styles.unit}>{unit}</span>}
      <span className={styles.steppers}>
        <button {...stepper} aria-label={t.increase()} onClick={() => stepBy(1)}>
          <Icon name="chevronUp" size={10} />
        </button>
        <button {...stepper} aria-label={t.decrease()} onClick={() => stepBy(-1)}>
          <Icon name="chevronDown" size={10} />
        </button>
      </span>
    </span>
  );
}
