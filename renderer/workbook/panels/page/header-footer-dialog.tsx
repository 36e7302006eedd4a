import { useEffect, useRef, useState } from "react";
import type { HeaderFooterParts } from "../../../../shared/workbook/index.ts";
import { Dialog, Field, Spinner, TextInput, wordsFor } from "../../../ui-kit/index.ts";
import type { HeaderFooterState } from "./header-footer.ts";
import styles from "./page.module.css";
import type { HeaderFooterEdit } from "./page-setup.ts";
import { t } from "./texts.ts";

const SECTIONS = ["left", "center", "right"] as const;

/** Empty sections are absent, and a line without any is null. */
function compactParts(parts: HeaderFooterParts): HeaderFooterParts | null {
  const filled = Object.entries(parts).filter(([, text]) => text);
  return filled.length > 0 ? Object.fromEntries(filled) : null;
}

interface HeaderFooterDialogProps {
  /** Reads the present header and footer, from the file if need be. */
  readonly read: () => Promise<HeaderFooterState>;
  /** Applies the changes. Returns an error message, or null. */
  readonly apply: (edit: HeaderFooterEdit) => string | null;
  readonly onClose: () => void;
}

export function HeaderFooterDialog({ read, apply, onClose }: HeaderFooterDialogProps) {
  const [header, setHeader] = useState<HeaderFooterParts>({});
  const [footer, setFooter] = useState<HeaderFooterParts>({});
  const [status, setStatus] = useState<"reading" | "ready" | "restricted">("reading");
  const [error, setError] = useState<string | null>(null);
  const readOnce = useRef(read);
  useEffect(() => {
    readOnce.current().then(
      (state) => {
        setHeader(state.header ?? {});
        setFooter(state.footer ?? {});
        setStatus(state.restriction ? "restricted" : "ready");
      },
      (failure: unknown) => setError(wordsFor(failure)),
    );
  }, []);
  function submit() {
    const failure = apply({ header: compactParts(header), footer: compactParts(footer) });
    setError(failure);
    if (failure === null) onClose();
  }
  const line = (
    label: string,
    parts: HeaderFooterParts,
    change: (parts: HeaderFooterParts) => void,
    isFirst = false,
  ) => (
    <Field label={label}>
      <div className={styles.sections}>
        {SECTIONS.map((section) => (
          <TextInput
            key={section}
            autoFocus={isFirst && section === "left"}
            label={`${label} ${t[section]()}`}
            placeholder={t[section]()}
            maxLength={255}
            disabled={status !== "ready"}
            value={parts[section] ?? ""}
            onValueChange={(text) => change({ ...parts, [section]: text })}
          />
        ))}
      </div>
    </Field>
  );
  return (
    <Dialog
      title={t.headerFooter()}
      description={status === "restricted" ? t.cannotEdit() : t.hint()}
      width={560}
      onClose={onClose}
      onSubmit={submit}
      submitDisabled={status !== "ready"}
    >
      {status === "reading" ? (
        <Spinner />
      ) : (
        <>
          {line(t.header(), header, setHeader, true)}
          {line(t.footer(), footer, setFooter)}
        </>
      )}
      {error && <p role="alert">{error}</p>}
    </Dialog>
  );
}
