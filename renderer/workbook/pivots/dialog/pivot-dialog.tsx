import { useRef, useState } from "react";
import { cellAddress } from "../../../../shared/workbook/index.ts";
import { sheetPrefix } from "../../../../xlsx-runtime/formulas/index.ts";
import { Dialog, Field, RadioGroup } from "../../../ui-kit/index.ts";
import { useClosingChange, useRangePicker } from "../../dialogs/index.ts";
import type { ViewContext } from "../../view/index.ts";
import { FieldZones } from "./field-zones.tsx";
import styles from "./pivot-dialog.module.css";
import { pivotSourceColumns, type SourcePlace, sourcePlaceOf } from "./source-columns.ts";
import { layoutForSource, type PivotLayout, type SourceColumn } from "./specification.ts";
import { t } from "./texts.ts";

export interface PivotChoice {
  readonly source: SourcePlace;
  readonly columns: readonly SourceColumn[];
  readonly layout: PivotLayout;
  /** The place for the pivot table, such as "=Sales!$F$2". Null for a new sheet. */
  readonly target: string | null;
}

interface PivotDialogProps {
  readonly context: ViewContext;
  readonly start: PivotChoice;
  /** The field names of an existing pivot table, which keeps its place. */
  readonly fieldNames?: readonly string[];
  /** If this fails, the error is shown and the dialog stays open. */
  readonly onApply: (choice: PivotChoice) => Promise<void>;
  readonly onClose: () => void;
}

function referenceOf({ gridRef }: ViewContext, { sheetId, area }: SourcePlace): string {
  const name = gridRef.current?.api.getActiveWorkbook()?.getSheetBySheetId(sheetId)?.getSheetName() ?? "";
  const corners = [cellAddress(area.startRow, area.startColumn), cellAddress(area.endRow, area.endColumn)];
  return `=${sheetPrefix(name)}${corners.join(":").replace(/([A-Z]+)(\d+)/g, "$$$1$$$2")}`;
}

export function PivotDialog({ context, start, fieldNames, onApply, onClose }: PivotDialogProps) {
  const isEditing = fieldNames !== undefined;
  const [choice, setChoice] = useState(start);
  const [sourceText, setSourceText] = useState(() => referenceOf(context, start.source));
  const [targetText, setTargetText] = useState(start.target ?? "");
  const [sourceError, setSourceError] = useState<string>();
  const { error, setError, busy, make } = useClosingChange(onClose);
  const { picker, rangeField } = useRangePicker(context);
  const typed = useRef("");
  /**
   * The last layout that the person chose. While a source is being typed, the incomplete text may mean one with fewer
   * fields, and the choices must not be lost.
   */
  const chosen = useRef(start.layout);

  async function rereadPivotSource(text: string): Promise<void> {
    setSourceText(text);
    typed.current = text;
    const source = sourcePlaceOf(context, text, start.source.sheetId);
    if (!source) return setSourceError(t.appCannotReadDataRange());
    try {
      const columns = await pivotSourceColumns(context, source, fieldNames);
      if (typed.current !== text) return;
      if (columns.length === 0) return setSourceError(t.dlgPivotNoFields());
      setSourceError(undefined);
      setError(undefined);
      setChoice((before) => ({ ...before, source, columns, layout: layoutForSource(chosen.current, columns) }));
    } catch {
      setSourceError(t.appCannotReadDataRange());
    }
  }

  if (picker) return picker;
  return (
    <Dialog
      title={isEditing ? t.editTitle() : t.createTitle()}
      width={640}
      onClose={onClose}
      onSubmit={() => void make(() => onApply({ ...choice, target: choice.target === null ? null : targetText }))}
      submitDisabled={sourceError !== undefined || choice.columns.length === 0}
      busy={busy}
    >
      <Field label={t.dlgPivotSourceRange()} {...(sourceError && { error: sourceError })}>
        {rangeField({
          label: t.dlgPivotSourceRange(),
          value: sourceText,
          onChange: (text) => void rereadPivotSource(text),
        })}
      </Field>
      {!isEditing && (
        <Field label={t.place()}>
          <RadioGroup
            direction="row"
            value={choice.target === null ? "new" : "existing"}
            options={[
              { value: "new", label: t.newSheet() },
              { value: "existing", label: t.existingSheet() },
            ]}
            onChange={(place) => setChoice({ ...choice, target: place === "new" ? null : targetText })}
          />
          {choice.target !== null && rangeField({ label: t.targetCell(), value: targetText, onChange: setTargetText })}
        </Field>
      )}
      <FieldZones
        columns={choice.columns}
        layout={choice.layout}
        onChange={(layout) => {
          setError(undefined);
          chosen.current = layout;
          setChoice({ ...choice, layout });
        }}
      />
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
    </Dialog>
  );
}
