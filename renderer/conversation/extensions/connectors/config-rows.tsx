import { useState } from "react";
import { Button, Checkbox, IconButton, PasswordField, TextInput } from "../../../ui-kit/index.ts";
import styles from "./connectors.module.css";
import { type ConfigRow, emptyRow } from "./form-values.ts";
import { t } from "./texts.ts";

interface ConfigRowsProps {
  readonly label: string;
  /** Explains what to enter. */
  readonly hint?: string;
  readonly rows: readonly ConfigRow[];
  readonly onChange: (rows: readonly ConfigRow[]) => void;
  /** Stored secrets have been lost, and must be entered again. */
  readonly isLost: boolean;
}

const VERBATIM = { autoComplete: "off", spellCheck: false } as const;

/** The fields for environment variables or headers. */
export function ConfigRows({ label, hint, rows, onChange, isLost }: ConfigRowsProps) {
  const [addedId, setAddedId] = useState("");
  function add() {
    const row = emptyRow();
    setAddedId(row.rowId);
    onChange([...rows, row]);
  }
  const change = (rowId: string, changed: Partial<ConfigRow>) =>
    onChange(rows.map((row) => (row.rowId === rowId ? { ...row, ...changed } : row)));
  return (
    <fieldset className={styles.rows}>
      <legend>{label}</legend>
      {hint && <p className={styles.hint}>{hint}</p>}
      {rows.map(({ rowId, key, value, sensitive, storedKey }) => {
        const Value = sensitive ? PasswordField : TextInput;
        const isStored = storedKey !== undefined && storedKey === key.trim() && sensitive;
        const placeholder = !isStored ? t.value() : isLost ? t.lost() : t.kept();
        return (
          <div key={rowId} className={styles.row}>
            <TextInput
              {...VERBATIM}
              autoFocus={rowId === addedId}
              label={t.key()}
              placeholder={t.key()}
              value={key}
              onValueChange={(key) => change(rowId, { key })}
            />
            <Value
              {...VERBATIM}
              label={t.value()}
              placeholder={placeholder}
              value={value}
              onValueChange={(value) => change(rowId, { value })}
            />
            <span title={t.sensitiveText()}>
              <Checkbox
                label={t.sensitive()}
                checked={sensitive}
                onChange={(sensitive) => change(rowId, { sensitive })}
              />
            </span>
            <IconButton
              icon="close"
              size="sm"
              label={t.removeRow()}
              onClick={() => onChange(rows.filter((row) => row.rowId !== rowId))}
            />
          </div>
        );
      })}
      <Button variant="link" icon="add" onClick={add}>
        {t.addRow()}
      </Button>
    </fieldset>
  );
}
