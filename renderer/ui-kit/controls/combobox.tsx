import { Autocomplete as Base } from "@base-ui/react/autocomplete";
import { type KeyboardEvent, useRef, useState } from "react";
import { classNames } from "../class-names.ts";
import { isComposing } from "../commands/keys.ts";
import { returnFocus } from "../focus.ts";
import { SelectChevron } from "../icons/icon.tsx";
import { ItemFace } from "../overlays/menu-items.tsx";
import { guardOverlay } from "../overlays/overlay-guard.ts";
import { POPUP_MARKS } from "../overlays/popover.tsx";
import popup from "../overlays/popup.module.css";
import { t } from "../texts.ts";
import { type ControlProps, fixedWidth, useNaming } from "./field.tsx";
import styles from "./input.module.css";
import type { Option } from "./options.ts";

interface ComboboxProps extends ControlProps {
  readonly value: string | null | undefined;
  readonly options: readonly Option<string>[];
  /**
   * Called with the selected option or the entered text. A text that isn't entered is discarded when the focus leaves
   * the field.
   */
  readonly onChange: (value: string) => void;
  readonly placeholder?: string;
  readonly width?: number;
}

function scrollIntoView(item: HTMLElement | null): void {
  // The list has no height before it has been positioned.
  requestAnimationFrame(() => item?.scrollIntoView({ block: "nearest" }));
}

/**
 * A text field with a list, such as those for fonts and sizes. Typing filters the list, and any text can be entered.
 */
export function Combobox({ value, options, onChange, width, label, disabled, className, ...rest }: ComboboxProps) {
  const [draft, setDraft] = useState<string>();
  const [open, setOpen] = useState(false);
  const highlighted = useRef<Option<string>>(undefined);
  const naming = useNaming(label);
  const query = draft?.trim().toLowerCase() ?? "";
  const listed = options.filter((option) => `${option.label}\n${option.value}`.toLowerCase().includes(query));

  function finish(next?: string) {
    setDraft(undefined);
    setOpen(false);
    // The list moves the focus into the field when an option is selected. After that, the document gets it.
    queueMicrotask(() => {
      returnFocus();
      if (next) onChange(next);
    });
  }

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    if (isComposing(event.nativeEvent)) return;
    if (event.key === "Escape") finish();
    if (event.key !== "Enter" || (open && highlighted.current)) return;
    if (draft !== undefined || !event.currentTarget.form) event.preventDefault();
    finish(options.find((option) => option.label.toLowerCase() === query)?.value ?? draft?.trim());
  }

  return (
    <Base.Root
      items={options}
      filteredItems={listed}
      value={draft ?? options.find((option) => option.value === value)?.label ?? value ?? ""}
      onValueChange={(text, { reason }) =>
        reason === "input-change" || reason === "input-clear" ? setDraft(text) : undefined
      }
      open={open}
      onOpenChange={setOpen}
      onItemHighlighted={(option) => {
        highlighted.current = option;
      }}
      disabled={disabled}
    >
      <Base.InputGroup className={classNames(styles.combobox, className)} style={fixedWidth(width)}>
        <Base.Input
          className={styles.bare}
          spellCheck={false}
          onFocus={(event) => event.target.select()}
          onBlur={() => setDraft(undefined)}
          onKeyDown={onKeyDown}
          {...naming}
          {...rest}
        />
        <Base.Trigger className={styles.side} aria-label={t.showList()} tabIndex={-1}>
          <SelectChevron open={open} />
        </Base.Trigger>
      </Base.InputGroup>
      <Base.Portal>
        <Base.Positioner ref={guardOverlay} align="start" sideOffset={4} className={popup.positioner}>
          <Base.Popup className={popup.list} {...POPUP_MARKS}>
            <Base.List {...naming}>
              {(option: Option<string>) => (
                <Base.Item
                  key={option.value}
                  value={option}
                  ref={option.value === value ? scrollIntoView : undefined}
                  disabled={option.disabled}
                  className={popup.item}
                  onClick={() => finish(option.value)}
                >
                  <ItemFace
                    label={option.preview ?? option.label}
                    icon={option.icon}
                    checked={option.value === value}
                  />
                </Base.Item>
              )}
            </Base.List>
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
