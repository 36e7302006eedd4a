import { ChoiceField } from "./choice-field.tsx";
import styles from "./format-cells.module.css";
import type { FormPageProps } from "./format-cells-dialog.tsx";
import { t } from "./messages.ts";

export function ProtectionPage({ form, change }: FormPageProps) {
  const options = (["on", "off"] as const).map((value) => ({ value, label: t[value]() }));
  return (
    <>
      <ChoiceField label={t.locked()} value={form.locked} options={options} onChange={(locked) => change({ locked })} />
      <ChoiceField label={t.hidden()} value={form.hidden} options={options} onChange={(hidden) => change({ hidden })} />
      <p className={styles.note}>{t.protectionNote()}</p>
    </>
  );
}
