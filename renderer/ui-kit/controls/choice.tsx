import { type ReactNode, useId } from "react";
import { classNames } from "../class-names.ts";
import { Icon } from "../icons/icon.tsx";
import styles from "./choice.module.css";
import { type ControlProps, useNaming } from "./field.tsx";
import type { Option } from "./options.ts";

interface BatchCheckboxProps {
  readonly checked: boolean;
  readonly indeterminate?: boolean;
  readonly onChange: () => void;
  readonly label?: string;
  readonly testId?: string;
  readonly className?: string;
  readonly disabled?: boolean;
}

/** A checkbox without a label, for a row of a list. Clicks on it don't affect the row. */
export function BatchCheckbox({
  checked,
  indeterminate,
  onChange,
  label,
  testId,
  className,
  disabled,
}: BatchCheckboxProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: an input whose click is prevented takes back its own tick
    <button
      type="button"
      role="checkbox"
      aria-checked={indeterminate ? "mixed" : checked}
      aria-disabled={disabled}
      {...useNaming(label)}
      className={classNames(styles.checkbox, className)}
      data-testid={testId}
      onClick={(event) => {
        event.preventDefault();
        event.stopPropagation();
        if (!disabled) onChange();
      }}
      onKeyDown={(event) => {
        const { form } = event.currentTarget;
        if (event.key !== "Enter" || !form) return;
        // As with the browser's own checkbox, Enter confirms the dialog, and the space bar changes the value.
        event.preventDefault();
        form.requestSubmit();
      }}
    >
      {indeterminate ? <span className={styles.mixed} /> : checked && <Icon name="check" size={12} />}
    </button>
  );
}

interface ToggleProps extends ControlProps {
  readonly checked: boolean;
  readonly onChange: (checked: boolean) => void;
}

/** The label is next to the checkbox. */
export function Checkbox({
  label,
  className,
  onChange,
  "data-testid": testId,
  ...box
}: ToggleProps & { readonly indeterminate?: boolean }) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the box is a button
    <label className={classNames(styles.choice, className)}>
      <BatchCheckbox
        {...box}
        label={label}
        testId={testId}
        onChange={() => onChange(box.indeterminate || !box.checked)}
      />
      {label && <span>{label}</span>}
    </label>
  );
}

/** The label is next to the switch, unless it is an `aria-label`. A disabled switch keeps the focus. */
export function Switch({
  checked,
  disabled,
  onChange,
  label,
  className,
  ...rest
}: ToggleProps & { readonly "aria-label"?: string }) {
  return (
    <label className={classNames(styles.choice, className)}>
      <button
        type="button"
        role="switch"
        aria-checked={checked}
        aria-disabled={disabled}
        className={styles.switch}
        onClick={() => disabled || onChange(!checked)}
        {...useNaming(label)}
        {...rest}
      />
      {label && <span>{label}</span>}
    </label>
  );
}

interface RadioGroupProps<Value> extends ControlProps {
  readonly value: Value | null | undefined;
  readonly options: readonly Option<Value>[];
  readonly onChange: (value: Value) => void;
  readonly direction?: "row" | "column";
}

export function RadioGroup<Value extends string | number>(props: RadioGroupProps<Value>): ReactNode {
  const { value, options, onChange, direction = "column", label, disabled, className, ...rest } = props;
  const name = useId();
  return (
    <div
      role="radiogroup"
      className={classNames(styles.group, className)}
      style={{ flexDirection: direction }}
      {...useNaming(label)}
      {...rest}
    >
      {options.map((option) => (
        <label key={option.value} className={styles.choice}>
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            disabled={disabled || option.disabled}
            onChange={() => onChange(option.value)}
          />
          <span>{option.label}</span>
        </label>
      ))}
    </div>
  );
}
