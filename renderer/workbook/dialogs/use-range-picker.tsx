import { type ReactNode, useEffect, useRef, useState } from "react";
import { areaAddress } from "../../../shared/workbook/index.ts";
import { sheetPrefix } from "../../../xlsx-runtime/formulas/index.ts";
import { defineMessages, IconButton, isComposing, TextInput } from "../../ui-kit/index.ts";
import type { ViewContext } from "../view/index.ts";
import styles from "./range-picker.module.css";
import { RangePickerDialog } from "./range-picker-dialog.tsx";
import { followSelection } from "./range-subscriptions.ts";

const t = defineMessages({ pick: ["在表格中选择", "Select in the Sheet"] });

interface Pick {
  readonly title: string;
  /** What the field held before, and holds again after Escape. */
  readonly value: string;
  readonly onChange: (value: string) => void;
}

interface RangeFieldProps {
  readonly label: string;
  readonly value: string;
  readonly placeholder?: string;
  /** A picture of which cells are meant. */
  readonly legend?: ReactNode;
  readonly onChange: (value: string) => void;
}

/**
 * For a dialog with ranges: while a range is being picked, `picker` stands in the dialog's place. The dialog's state must lie
 * in the component that calls this.
 */
export function useRangePicker(context: ViewContext): {
  readonly picker: ReactNode;
  readonly rangeField: (props: RangeFieldProps) => ReactNode;
} {
  const [pick, setPick] = useState<Pick>();
  const rangeField = ({ label, value, placeholder, legend, onChange }: RangeFieldProps) => (
    <div className={styles.field}>
      {legend}
      <TextInput label={label} value={value} placeholder={placeholder} spellCheck={false} onValueChange={onChange} />
      <IconButton icon="select" label={t.pick()} onClick={() => setPick({ title: label, value, onChange })} />
    </div>
  );
  const picker = pick && <Picking key={pick.title} context={context} onEnd={() => setPick(undefined)} {...pick} />;
  return { picker, rangeField };
}

/** What the dialog was opened for is selected again afterwards. */
function returnToSelection({ gridRef }: ViewContext): () => void {
  const workbook = gridRef.current?.api.getActiveWorkbook();
  const sheet = workbook?.getActiveSheet();
  const range = sheet?.getActiveRange();
  return () => {
    if (!workbook || !sheet || !range || gridRef.current?.api.getActiveWorkbook()?.getId() !== workbook.getId()) return;
    if (workbook.getActiveSheet().getSheetId() !== sheet.getSheetId()) workbook.setActiveSheet(sheet);
    sheet.setActiveRange(range);
  };
}

interface PickingProps extends Pick {
  readonly context: ViewContext;
  readonly onEnd: () => void;
}

function Picking({ context, title, value, onChange, onEnd }: PickingProps) {
  const [text, setText] = useState(value);
  const latest = useRef({ onChange, onEnd });
  latest.current = { onChange, onEnd };
  function change(next: string): void {
    setText(next);
    latest.current.onChange(next);
  }
  const cancel = useRef(() => {
    latest.current.onChange(value);
    latest.current.onEnd();
  });
  useEffect(() => {
    const goBack = returnToSelection(context);
    const selection = followSelection(context, (sheet, area) => {
      const next = `=${sheetPrefix(sheet.getSheetName())}${areaAddress(area).replace(/([A-Z]+)(\d+)/g, "$$$1$$$2")}`;
      setText(next);
      latest.current.onChange(next);
    });
    function onKeyDown(event: KeyboardEvent): void {
      if (isComposing(event) || (event.key !== "Enter" && event.key !== "Escape")) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (event.key === "Escape") cancel.current();
      else latest.current.onEnd();
    }
    window.addEventListener("keydown", onKeyDown, { capture: true });
    return () => {
      selection.dispose();
      goBack();
      window.removeEventListener("keydown", onKeyDown, { capture: true });
    };
  }, [context]);
  return (
    <RangePickerDialog title={title} value={text} onChange={change} onDone={onEnd} onCancel={() => cancel.current()} />
  );
}
