import { t } from "./texts.ts";
import styles from "./workbook.module.css";

interface CellBarProps {
  readonly address: string;
  readonly text?: string | undefined;
  /** The formula with its "=". */
  readonly formula?: string | undefined;
  readonly note?: string | undefined;
}

/** Shows the whole content of the selected cell, which may be cut off in the sheet. */
export function CellBar({ address, text, formula, note }: CellBarProps) {
  return (
    <section aria-label={t.cell()} className={styles.bar}>
      <span className={styles.address}>{address}</span>
      <span className={styles.content}>
        {text}
        {formula && formula !== text && <span className={styles.formula}> {formula}</span>}
        {note && <span className={styles.comment}>{note}</span>}
      </span>
    </section>
  );
}
