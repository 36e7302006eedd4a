import { CellValueType, type ICellData, type IObjectMatrixPrimitiveType, isTextFormat } from "@univerjs/core";
import { SetRangeValuesCommand, SplitDelimiterEnum, splitRangeText } from "@univerjs/sheets";
import { useState } from "react";
import { showsDays } from "../../../../xlsx-runtime/formulas/index.ts";
import { Dialog, defineMessages, Field, RadioGroup, TextInput } from "../../../ui-kit/index.ts";
import { hasContent, makeRoom } from "../../grid/index.ts";
import { cellOfMeaning, readText } from "../../numbers/index.ts";
import { untilSheetIsWhole } from "../../reading/index.ts";
import { loadForCommand } from "../../tables/index.ts";
import { type GridTarget, mayReplaceCells, onSelection, type ViewCommandContext } from "../../view/index.ts";
import { defineAction, defineCommand, send } from "../command.ts";
import { inOneStep } from "./one-step.ts";

const t = defineMessages({
  delimiter: ["分隔符号", "Delimiter"],
  comma: ["逗号", "Comma"],
  tab: ["制表符", "Tab"],
  semicolon: ["分号", "Semicolon"],
  space: ["空格", "Space"],
  other: ["其他", "Other"],
  otherDelimiter: ["其他分隔符", "Other delimiter"],
  textToColumns: ["分列", "Text to Columns"],
  splitOneColumn: ["一次只能分列一列，请只选择一列。", "Select cells of one column only."],
});

const DELIMITERS = {
  comma: SplitDelimiterEnum.Comma,
  tab: SplitDelimiterEnum.Tab,
  semicolon: SplitDelimiterEnum.Semicolon,
  space: SplitDelimiterEnum.Space,
  other: SplitDelimiterEnum.Custom,
} as const;
const DELIMITER_NAMES = ["tab", "comma", "semicolon", "space", "other"] as const;

/** Whether a text is a code with leading zeros, which a number would lose. */
const isCode = (text: string) => /^0\d+$/.test(text.trim());
/** A date without separators, such as 20230529. */
const DAY_IN_ONE = /^\s*(\d{4})(\d\d)(\d\d)\s*$/;

const isDay = (text: string) => /\D/.test(text.trim()) && showsDays(readText(text, "General", false).pattern ?? "");

/** Converts eight digits to a date. This is only used in columns with other dates, since they are usually a number. */
function dayAmongDates(part: string): string {
  const day = part.replace(DAY_IN_ONE, "$1/$2/$3");
  return isDay(day) ? day : part;
}

/**
 * The cell for a part of the text. In the column of the original text, the format "Text" is ignored: people split such
 * cells to get numbers. In the columns beside it, the format is respected.
 */
function cellOfPart(part: string, format: string, isOwn: boolean, date1904: boolean): ICellData {
  if (part === "") return { v: null };
  const isFreed = isOwn && isTextFormat(format) && !isCode(part);
  const cell = cellOfMeaning(readText(part, isFreed ? "General" : format, date1904));
  const isNumber = isFreed && cell.t === CellValueType.NUMBER;
  return isNumber && !cell.s ? { ...cell, s: { n: { pattern: "General" } } } : cell;
}

/**
 * Splits the texts of a column into the columns beside it. `other=|` names a delimiter that isn't listed. The grid's
 * own command would clear cells without text, and those after the last part.
 */
async function splitColumn(target: GridTarget, choice: string, context: ViewCommandContext) {
  const { api, workbook, sheet, range } = target;
  if (range.getWidth() > 1) return context.setMessage(t.splitOneColumn());
  const [, name, other] = /^(\w+)=?(.*)$/.exec(choice) ?? [];
  const delimiter = DELIMITER_NAMES.find((one) => one === name);
  if (!delimiter) return;
  await untilSheetIsWhole(context.lazyWorkbookRef.current, sheet.getSheetId(), context.setMessage);
  if (!(await loadForCommand(target, range.getRange(), context))) return;
  const cells = sheet.getSheet();
  const { rs: lines, maxLength } = splitRangeText(
    cells,
    range.getRange(),
    DELIMITERS[delimiter],
    other || undefined,
    delimiter === "space",
  );
  const [top, left] = [range.getRow(), range.getColumn()];
  const written = { ...range.getRange(), endColumn: left + maxLength - 1 };
  if (!(await loadForCommand(target, written, context))) return;
  const date1904 = context.lazyWorkbookRef.current?.file.date1904 === true;
  const areDates = Array.from({ length: maxLength }, (_, across) =>
    lines.some((parts) => isDay(parts?.[across] ?? "")),
  );
  const value: IObjectMatrixPrimitiveType<ICellData> = {};
  for (const [at, parts = []] of lines.entries()) {
    const row = top + at;
    const read = parts.map((part, across) => {
      const format = cells.getComposedCellStyle(row, left + across).n?.pattern ?? "General";
      return cellOfPart(areDates[across] ? dayAmongDates(part) : part, format, across === 0, date1904);
    });
    // A text without delimiters is only changed if it is a number.
    const own = cells.getCellRaw(row, left);
    if (read.length === 1 && (own?.f || own?.si || read[0]?.t !== CellValueType.NUMBER)) continue;
    value[row] = Object.fromEntries(
      read.map((cell, across) => [left + across, { p: null, f: null, si: null, ...cell }]),
    );
  }
  if (Object.keys(value).length === 0) return;
  const replacesOthers = Object.entries(value).some(([row, parts]) =>
    Object.keys(parts).some(
      (column) => Number(column) > left && hasContent(cells.getCellRaw(Number(row), Number(column))),
    ),
  );
  if (replacesOthers && !(await mayReplaceCells())) return;
  inOneStep(target, () => {
    makeRoom(sheet, written);
    api.syncExecuteCommand(SetRangeValuesCommand.id, {
      unitId: workbook.getId(),
      subUnitId: sheet.getSheetId(),
      value,
    });
  });
}

const split = defineAction("text-to-columns", onSelection(splitColumn));

function TextToColumnsDialog({ onClose }: { readonly onClose: () => void }) {
  const [delimiter, setDelimiter] = useState<(typeof DELIMITER_NAMES)[number]>("tab");
  const [other, setOther] = useState("");
  function submit() {
    send(split, delimiter === "other" ? `other=${other}` : delimiter);
    onClose();
  }
  return (
    <Dialog
      title={t.textToColumns()}
      width={360}
      closesOnBackdrop
      onClose={onClose}
      onSubmit={submit}
      submitDisabled={delimiter === "other" && other === ""}
    >
      <Field label={t.delimiter()}>
        <RadioGroup
          value={delimiter}
          options={DELIMITER_NAMES.map((value) => ({ value, label: t[value]() }))}
          onChange={setDelimiter}
        />
      </Field>
      {delimiter === "other" && (
        <TextInput autoFocus label={t.otherDelimiter()} maxLength={1} value={other} onValueChange={setOther} />
      )}
    </Dialog>
  );
}

export const textToColumns = defineCommand("text-to-columns-open", {
  label: t.textToColumns,
  icon: "columns",
  opens: ({ onClose }) => <TextToColumnsDialog onClose={onClose} />,
});
