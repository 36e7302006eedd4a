import { Tabs as Base } from "@base-ui/react/tabs";
import type { KeyboardEvent, ReactNode } from "react";
import { classNames, type Styled } from "../class-names.ts";
import type { Option } from "../controls/options.ts";
import { Icon } from "../icons/icon.tsx";
import styles from "./tabs.module.css";

interface TabsProps<Value> extends Styled {
  readonly label?: string;
  readonly items: readonly Option<Value>[];
  readonly value: Value;
  readonly onChange: (value: Value) => void;
  /** The content of the selected tab. */
  readonly children?: ReactNode;
}

/** A tab is selected as soon as it has the focus, so Enter confirms the dialog. */
function submitForm(event: KeyboardEvent<HTMLElement>): void {
  const form = event.key === "Enter" && event.currentTarget.closest<HTMLFormElement>("[data-ui-dialog] form");
  if (!form) return;
  event.preventDefault();
  form.requestSubmit();
}

/** Tabs that don't fit scroll sideways. */
export function Tabs<Value extends string>({
  label,
  items,
  value,
  onChange,
  className,
  children,
  ...rest
}: TabsProps<Value>) {
  return (
    <Base.Root
      value={value}
      onValueChange={(next) => onChange(next)}
      className={classNames(styles.tabs, className)}
      {...rest}
    >
      <Base.List aria-label={label} activateOnFocus className={styles.list}>
        {items.map((item) => (
          <Base.Tab
            key={item.value}
            value={item.value}
            disabled={item.disabled}
            className={styles.tab}
            onKeyDown={submitForm}
          >
            {item.icon && <Icon name={item.icon} />}
            {item.label}
          </Base.Tab>
        ))}
      </Base.List>
      {children && (
        <Base.Panel value={value} tabIndex={-1} className={styles.panel}>
          {children}
        </Base.Panel>
      )}
    </Base.Root>
  );
}
