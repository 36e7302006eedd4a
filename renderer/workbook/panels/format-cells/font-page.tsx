import { Checkbox, ColorButton, Combobox, Field } from "../../../ui-kit/index.ts";
import { FONT_FAMILIES, FONT_SIZES } from "../fonts.ts";
import { boxState, onOff } from "./choice-field.tsx";
import styles from "./format-cells.module.css";
import type { FormPageProps } from "./format-cells-dialog.tsx";
import { t } from "./texts.ts";

const FLAGS = ["bold", "italic", "underline", "strike"] as const;

export function FontPage({ form, change }: FormPageProps) {
  const lines = [form.underline === "on" && "underline", form.strike === "on" && "line-through"].filter(Boolean);
  return (
    <>
      <Field label={t.family()} layout="row">
        <Combobox
          width={180}
          value={form.family}
          options={FONT_FAMILIES.map((value) => ({ value, label: value }))}
          onChange={(family) => change({ family })}
        />
      </Field>
      <Field label={t.size()} layout="row">
        <Combobox
          width={72}
          value={form.size}
          options={FONT_SIZES.map((size) => ({ value: String(size), label: String(size) }))}
          onChange={(size) => Number(size) > 0 && change({ size: String(Number(size)) })}
        />
      </Field>
      <Field label={t.color()} layout="row">
        <ColorButton
          className={styles.color}
          value={form.fontColor || null}
          onPick={({ color }) => change({ fontColor: color.toLowerCase() })}
        />
      </Field>
      <div className={styles.flags}>
        {FLAGS.map((flag) => (
          <Checkbox
            key={flag}
            label={t[flag]()}
            {...boxState(form[flag])}
            onChange={(checked) => change({ [flag]: onOff(checked) })}
          />
        ))}
      </div>
      <div
        className={styles.preview}
        style={{
          fontFamily: form.family,
          fontSize: `${Math.min(Number(form.size) || 11, 28)}pt`,
          fontWeight: form.bold === "on" ? 700 : 400,
          fontStyle: form.italic === "on" ? "italic" : "normal",
          textDecoration: lines.join(" "),
          color: form.fontColor,
        }}
      >
        {t.preview()}
      </div>
    </>
  );
}
