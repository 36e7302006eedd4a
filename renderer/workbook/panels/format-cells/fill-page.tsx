import { ColorPicker, Field } from "../../../ui-kit/index.ts";
import styles from "./format-cells.module.css";
import type { FormPageProps } from "./format-cells-dialog.tsx";
import { t } from "./messages.ts";

export function FillPage({ form, change }: FormPageProps) {
  const fill = form.noFill ? "" : form.fill;
  return (
    <div className={styles.fill}>
      <ColorPicker
        value={fill || null}
        noneLabel={t.noFill()}
        onNone={() => change({ noFill: true })}
        onPick={({ color }) => change({ fill: color.toLowerCase(), noFill: false })}
      />
      <Field label={t.sample()}>
        <div className={styles.swatch} style={{ background: fill || "none" }} />
      </Field>
    </div>
  );
}
