import { useState } from "react";
import { Dialog, Tabs } from "../../../ui-kit/index.ts";
import { AlignmentPage } from "./alignment-page.tsx";
import { BorderPage } from "./border-page.tsx";
import { FillPage } from "./fill-page.tsx";
import { FontPage } from "./font-page.tsx";
import styles from "./format-cells.module.css";
import { type FormatForm, formatCellsTokens } from "./format-form.ts";
import { t } from "./messages.ts";
import { NumberPage } from "./number-page.tsx";
import { ProtectionPage } from "./protection-page.tsx";

export interface FormPageProps {
  readonly form: FormatForm;
  readonly change: (edit: Partial<FormatForm>) => void;
}

const PAGES = {
  number: NumberPage,
  alignment: AlignmentPage,
  font: FontPage,
  border: BorderPage,
  fill: FillPage,
  protection: ProtectionPage,
} as const;
type PageName = keyof typeof PAGES;
const PAGE_NAMES: readonly PageName[] = ["number", "alignment", "font", "border", "fill", "protection"];

interface FormatCellsDialogProps {
  readonly start: FormatForm;
  /** What the active cell holds, for the sample. */
  readonly sample: string | number | boolean | null;
  readonly onCommands: (commands: readonly string[]) => void;
  readonly onClose: () => void;
}

export function FormatCellsDialog({ start, sample, onCommands, onClose }: FormatCellsDialogProps) {
  const [form, setForm] = useState(start);
  const [page, setPage] = useState<PageName>("number");
  const Page = PAGES[page];
  function submit() {
    onCommands(formatCellsTokens(start, form));
    onClose();
  }
  return (
    <Dialog title={t.title()} width={560} onClose={onClose} onSubmit={submit}>
      <Tabs
        label={t.title()}
        items={PAGE_NAMES.map((value) => ({ value, label: t[value]() }))}
        value={page}
        onChange={setPage}
      >
        <div className={styles.page} data-density="compact">
          <Page form={form} sample={sample} change={(edit) => setForm({ ...form, ...edit })} />
        </div>
      </Tabs>
    </Dialog>
  );
}
