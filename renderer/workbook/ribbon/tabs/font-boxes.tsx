import { Combobox, Select, useCommandState, usePerform } from "../../../ui-kit/index.ts";
import { FONT_FAMILIES, FONT_SIZES, numberFormatPresets, presetOf } from "../../panels/index.ts";
import { hasSelection, sendCommand } from "../send.ts";
import type { RibbonState } from "../state.ts";
import { t } from "./messages.ts";

const FAMILY_OPTIONS = FONT_FAMILIES.map((value) => ({
  value,
  label: value,
  preview: <span style={{ fontFamily: `"${value}"` }}>{value}</span>,
}));
/** Of cells for which neither a file nor a person has said anything. */
const USUAL = { family: "Calibri", size: 11 };
const SIZE_OPTIONS = FONT_SIZES.map((size) => ({ value: String(size), label: String(size) }));

export function FontFamilyBox() {
  const perform = usePerform();
  const [enabled, family] = useCommandState(
    (state: RibbonState) =>
      [hasSelection(state), state.selectionFormat && (state.selectionFormat.fontFamily ?? USUAL.family)] as const,
  );
  return (
    <Combobox
      label={t.fontFamily()}
      width={124}
      disabled={!enabled}
      value={family ?? undefined}
      options={FAMILY_OPTIONS}
      onChange={(name) => perform(() => sendCommand(`font-family:${name}`))}
    />
  );
}

export function FontSizeBox() {
  const perform = usePerform();
  const [enabled, size] = useCommandState(
    (state: RibbonState) =>
      [hasSelection(state), state.selectionFormat && (state.selectionFormat.fontSize ?? USUAL.size)] as const,
  );
  function apply(entered: string) {
    const points = Number.parseFloat(entered.normalize("NFKC").replace("。", "."));
    if (points > 0) perform(() => sendCommand(`font-size:${points}`));
  }
  return (
    <Combobox
      label={t.fontSize()}
      width={56}
      disabled={!enabled}
      value={size?.toString()}
      options={SIZE_OPTIONS}
      onChange={apply}
    />
  );
}

export function NumberFormatSelect() {
  const perform = usePerform();
  const [enabled, pattern] = useCommandState(
    (state: RibbonState) => [hasSelection(state), state.selectionFormat?.numberFormat ?? ""] as const,
  );
  return (
    <Select
      label={t.numberFormat()}
      width={124}
      disabled={!enabled}
      placeholder={enabled ? t.customFormat() : ""}
      value={presetOf(pattern)}
      options={numberFormatPresets.map(({ label, name }) => ({ value: label, label: name() }))}
      onChange={(label) =>
        perform(() => sendCommand(`format:${numberFormatPresets.find((one) => one.label === label)?.pattern}`))
      }
    />
  );
}
