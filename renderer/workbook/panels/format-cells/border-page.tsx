import { ColorButton, Field } from "../../../ui-kit/index.ts";
import { ChoiceField } from "./choice-field.tsx";
import styles from "./format-cells.module.css";
import type { FormPageProps } from "./format-cells-dialog.tsx";
import { t } from "./messages.ts";

const BORDER_LINES = ["thin", "medium", "thick", "dashed", "dotted", "double"] as const;
const PLACES = ["none", "outer", "inner", "all", "top", "bottom", "left", "right"] as const;

export function BorderPage({ form, change }: FormPageProps) {
  return (
    <>
      <ChoiceField
        label={t.lineStyle()}
        value={form.borderStyle}
        options={BORDER_LINES.map((value) => ({ value, label: t[value]() }))}
        onChange={(borderStyle) => change({ borderStyle })}
      />
      <Field label={t.color()} layout="row">
        <ColorButton
          className={styles.color}
          value={form.borderColor}
          onPick={({ color }) => change({ borderColor: color })}
        />
      </Field>
      <Field label={t.place()} layout="row">
        <div className={styles.places}>
          {PLACES.map((place) => (
            <button
              key={place}
              type="button"
              className={styles.place}
              aria-pressed={form.border === place}
              onClick={() => change({ border: form.border === place ? "" : place })}
            >
              <span aria-hidden data-place={place} className={styles.placePicture} />
              {t[place]()}
            </button>
          ))}
        </div>
      </Field>
    </>
  );
}
