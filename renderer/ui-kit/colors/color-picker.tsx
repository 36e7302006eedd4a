import { useState } from "react";
import { classNames, type Styled } from "../class-names.ts";
import { type ControlProps, useNaming } from "../controls/field.tsx";
import { Gallery } from "../controls/gallery.tsx";
import input from "../controls/input.module.css";
import { SelectChevron } from "../icons/icon.tsx";
import { ItemFace } from "../overlays/menu-items.tsx";
import { Popover } from "../overlays/popover.tsx";
import popup from "../overlays/popup.module.css";
import styles from "./color-picker.module.css";
import { parseHex } from "./color-space.ts";
import { CustomColor } from "./custom-color.tsx";
import {
  type ColorChoice,
  DEFAULT_THEME_COLORS,
  standardSwatches,
  type ThemeColor,
  t,
  themeSwatches,
} from "./palette.ts";

const COLUMNS = 10;

/** Colours mixed by hand, the latest first; all pickers of the page share them. */
let recentColors: readonly string[] = [];

interface ColorPickerProps extends Styled {
  readonly value?: string | null;
  /** The ten colours of the document's theme. */
  readonly themeColors?: readonly ThemeColor[];
  readonly onPick: (choice: ColorChoice) => void;
  /** Offers "no colour". */
  readonly onNone?: () => void;
  readonly noneLabel?: string;
}

export function ColorPicker({ value, themeColors, onPick, onNone, noneLabel, className, ...rest }: ColorPickerProps) {
  const [mixing, setMixing] = useState(false);
  const current = parseHex(value ?? "");
  const groups = [
    { title: t.theme, swatches: themeSwatches(themeColors?.length ? themeColors : DEFAULT_THEME_COLORS) },
    { title: t.standard, swatches: standardSwatches() },
    { title: t.recent, swatches: recentColors.map((color) => ({ label: color, choice: { color } })) },
  ];
  const sections = groups.map(({ title, swatches }, group) => ({
    title,
    items: swatches.map(({ label, choice }, index) => ({
      id: `${group}.${index}`,
      label,
      choice,
      preview: <span className={styles.swatch} style={{ background: choice.color }} />,
    })),
  }));
  const items = sections.flatMap((section) => section.items);

  function pick(id: string) {
    const item = items.find((candidate) => candidate.id === id);
    if (item) onPick(item.choice);
  }
  function pickMixed(color: string) {
    recentColors = [...new Set([color, ...recentColors])].slice(0, COLUMNS);
    setMixing(false);
    onPick({ color });
  }

  return (
    <div className={classNames(styles.picker, className)} data-density="compact" {...rest}>
      <Gallery
        label={t.colors()}
        sections={sections}
        selected={items.find((item) => item.choice.color === current)?.id}
        columns={COLUMNS}
        itemWidth={22}
        itemHeight={22}
        className={styles.swatches}
        onPick={pick}
      />
      {onNone && (
        <button type="button" className={popup.item} onClick={() => onNone()}>
          <ItemFace icon="none" label={noneLabel ?? t.none()} />
        </button>
      )}
      <button type="button" className={popup.item} aria-expanded={mixing} onClick={() => setMixing(!mixing)}>
        <ItemFace icon="palette" label={t.custom()} />
      </button>
      {mixing && <CustomColor initial={current ?? "#4472C4"} onPick={pickMixed} />}
    </div>
  );
}

/** A box that shows a colour and opens the picker: for panes and dialogs. */
export function ColorButton({
  label,
  disabled,
  className,
  "data-testid": testId,
  onPick,
  onNone,
  ...picker
}: ColorPickerProps & ControlProps) {
  const trigger = (
    <button
      type="button"
      disabled={disabled}
      className={classNames(input.padded, className)}
      data-testid={testId}
      {...useNaming(label)}
    >
      <span className={styles.chip} style={picker.value ? { background: picker.value } : undefined} />
      <SelectChevron open={false} />
    </button>
  );
  return (
    <Popover label={label ?? t.colors()} trigger={trigger}>
      {(close) => (
        <ColorPicker
          {...picker}
          onPick={(choice) => {
            close();
            onPick(choice);
          }}
          onNone={
            onNone &&
            (() => {
              close();
              onNone();
            })
          }
        />
      )}
    </Popover>
  );
}
