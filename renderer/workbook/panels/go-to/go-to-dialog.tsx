import { useState } from "react";
import { Dialog, defineMessages, Field, TextInput } from "../../../ui-kit/index.ts";
import type { DefinedNameEntry } from "../names/defined-names.ts";
import styles from "./go-to.module.css";

const t = defineMessages({
  title: ["定位", "Go To"],
  reference: ["引用位置", "Reference"],
  names: ["名称", "Names"],
});

interface GoToDialogProps {
  readonly names: readonly DefinedNameEntry[];
  /** Goes to a reference. Returns an error message, or null. */
  readonly onGoTo: (reference: string) => Promise<string | null>;
  readonly onClose: () => void;
}

export function GoToDialog({ names, onGoTo, onClose }: GoToDialogProps) {
  const [reference, setReference] = useState("");
  const [error, setError] = useState<string | null>(null);
  async function go(to: string) {
    const failure = await onGoTo(to);
    setError(failure);
    if (failure === null) onClose();
  }
  return (
    <Dialog title={t.title()} width={360} onClose={onClose} onSubmit={() => void go(reference)} closesOnBackdrop>
      <Field label={t.reference()} error={error ?? undefined}>
        <TextInput
          autoFocus
          value={reference}
          spellCheck={false}
          placeholder="A1:C10"
          onValueChange={(text) => {
            setReference(text);
            setError(null);
          }}
        />
      </Field>
      {names.length > 0 && (
        <ul aria-label={t.names()} className={styles.names}>
          {names.map(({ name, ref, scopeSheetId }) => {
            // Other sheets may have the name too.
            const to = scopeSheetId === null ? name : ref;
            return (
              <li key={`${scopeSheetId}!${name}`}>
                <button type="button" onClick={() => setReference(to)} onDoubleClick={() => void go(to)}>
                  <span>{name}</span>
                  <span className={styles.place}>{ref}</span>
                </button>
              </li>
            );
          })}
        </ul>
      )}
    </Dialog>
  );
}
