import { useState } from "react";
import { areaAddress, type CellArea } from "../../../shared/workbook/index.ts";
import { Dialog, defineMessages, RadioGroup, showDialog } from "../../ui-kit/index.ts";

const t = defineMessages({
  title: ["选定区域旁边还有数据", "There Is Data Next to Your Selection"],
  note: [
    "这些数据与选定的单元格属于同一个列表。只处理选定的单元格，会把每一行的记录拆开。",
    "It belongs to the same list. If only the selected cells change places, its records are torn apart.",
  ],
  whole: ["扩展选定区域（{range}）", "Expand the selection ({range})"],
  selected: ["只处理当前选定区域（{range}）", "Continue with the current selection ({range})"],
});

interface RecordsQuestionProps {
  readonly selected: CellArea;
  readonly whole: CellArea;
  readonly onAnswer: (area?: CellArea) => void;
}

function RecordsQuestion({ selected, whole, onAnswer }: RecordsQuestionProps) {
  const [isWhole, setIsWhole] = useState(1);
  return (
    <Dialog
      role="alertdialog"
      title={t.title()}
      description={t.note()}
      width={400}
      onClose={() => onAnswer()}
      onSubmit={() => onAnswer(isWhole ? whole : selected)}
    >
      <RadioGroup
        value={isWhole}
        options={[
          { value: 1, label: t.whole({ range: areaAddress(whole) }) },
          { value: 0, label: t.selected({ range: areaAddress(selected) }) },
        ]}
        onChange={setIsWhole}
      />
    </Dialog>
  );
}

/** Asks people whether to use only the selected cells or complete records. Undefined if they cancel. */
export function askWhichCells(selected: CellArea, whole: CellArea): Promise<CellArea | undefined> {
  return showDialog<CellArea | undefined>((close) => (
    <RecordsQuestion selected={selected} whole={whole} onAnswer={close} />
  ));
}
