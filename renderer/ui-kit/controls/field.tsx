import { type CSSProperties, createContext, type MouseEvent, type ReactNode, useContext, useId } from "react";
import { classNames, type Styled } from "../class-names.ts";
import styles from "./field.module.css";

interface Naming {
  readonly "aria-label"?: string;
  readonly "aria-labelledby"?: string;
  readonly "aria-describedby"?: string;
}

/** The properties of every control with a value. Without a `label`, the `Field` around it provides the name. */
export interface ControlProps extends Styled {
  readonly label?: string;
  readonly disabled?: boolean;
}

/** By default, controls share the width of their field. */
export function fixedWidth(width: number | undefined): CSSProperties | undefined {
  return width === undefined ? undefined : { width, flex: "none" };
}

const NamingContext = createContext<Naming>({});

export function useNaming(label: string | undefined): Naming {
  const ofField = useContext(NamingContext);
  return label ? { "aria-label": label } : ofField;
}

interface FieldProps extends Styled {
  readonly label: string;
  readonly hint?: ReactNode;
  readonly error?: string;
  /** By default, the label is beside the control in a side pane, and above it elsewhere. */
  readonly layout?: "row" | "column";
  readonly children: ReactNode;
}

/** A label element would name only one control, while a field may have several. */
function focusControl({ currentTarget }: MouseEvent): void {
  currentTarget.nextElementSibling?.querySelector<HTMLElement>("input, textarea, button")?.focus();
}

export function Field({ label, hint, error, layout, className, children, ...rest }: FieldProps) {
  const id = useId();
  const note = error || hint;
  return (
    <div
      className={classNames(styles.field, className)}
      data-layout={layout}
      data-invalid={error ? "" : undefined}
      {...rest}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the control itself */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard reaches the control itself */}
      <span id={id} className={styles.label} onClick={focusControl}>
        {label}
      </span>
      <div className={styles.controls}>
        <NamingContext value={{ "aria-labelledby": id, "aria-describedby": note ? `${id}-note` : undefined }}>
          {children}
        </NamingContext>
      </div>
      {note && (
        <div id={`${id}-note`} role={error ? "alert" : undefined} className={styles.note}>
          {note}
        </div>
      )}
    </div>
  );
}
