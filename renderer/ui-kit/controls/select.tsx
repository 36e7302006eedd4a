import { Select as Base } from "@base-ui/react/select";
import { useState } from "react";
import { classNames } from "../class-names.ts";
import { returnFocus, usePopupFocus } from "../focus.ts";
import { SelectChevron } from "../icons/icon.tsx";
import { ItemFace } from "../overlays/menu-items.tsx";
import { guardOverlay } from "../overlays/overlay-guard.ts";
import { POPUP_MARKS } from "../overlays/popover.tsx";
import popup from "../overlays/popup.module.css";
import { type ControlProps, fixedWidth, useNaming } from "./field.tsx";
import styles from "./input.module.css";
import type { Option } from "./options.ts";

interface SelectProps<Value> extends ControlProps {
  readonly value: Value | null | undefined;
  readonly options: readonly Option<Value>[];
  readonly onChange: (value: Value) => void;
  readonly placeholder?: string;
  readonly width?: number;
}

export function Select<Value extends string | number>(props: SelectProps<Value>) {
  const { value, options, onChange, placeholder, width, label, disabled, className, ...rest } = props;
  const [open, setOpen] = useState(false);
  const { noteOpener, finalFocus } = usePopupFocus();
  const naming = useNaming(label);
  const chosen = options.find((option) => option.value === value);
  return (
    <Base.Root<Value>
      value={chosen?.value ?? null}
      disabled={disabled}
      modal={false}
      open={open}
      onOpenChange={(next) => {
        noteOpener(next);
        setOpen(next);
      }}
      onValueChange={(next) => {
        if (next === null) return;
        returnFocus();
        onChange(next);
      }}
    >
      <Base.Trigger className={classNames(styles.padded, className)} style={fixedWidth(width)} {...naming} {...rest}>
        <span className={chosen ? styles.value : styles.placeholder}>{chosen?.label ?? placeholder}</span>
        <SelectChevron open={open} />
      </Base.Trigger>
      <Base.Portal>
        <Base.Positioner
          ref={guardOverlay}
          alignItemWithTrigger={false}
          align="start"
          sideOffset={4}
          className={popup.positioner}
        >
          <Base.Popup className={popup.list} finalFocus={finalFocus} {...naming} {...POPUP_MARKS}>
            {options.map((option) => (
              <Base.Item
                key={option.value}
                value={option.value}
                label={option.label}
                aria-label={option.label}
                disabled={option.disabled}
                className={popup.item}
              >
                <ItemFace label={option.preview ?? option.label} icon={option.icon} checked={option === chosen} />
              </Base.Item>
            ))}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
