import { useState } from "react";
import { Button, Dialog, defineMessages, Tabs, type Text, Tooltip, textOf } from "../../../ui-kit/index.ts";
import styles from "./symbol-dialog.module.css";

const t = defineMessages({
  common: ["常用", "Common"],
  currency: ["货币", "Currency"],
  math: ["数学", "Maths"],
  arrows: ["箭头", "Arrows"],
  greek: ["希腊字母", "Greek"],
  numbers: ["序号", "Numbers"],
  units: ["单位", "Units"],
  punctuation: ["标点", "Punctuation"],
  dlgSymbolTitle: ["插入符号", "Insert Symbol"],
  dlgSymbolInsertHint: ["插入 {symbol}", "Insert {symbol}"],
  dlgSymbolNote: ["符号会加在当前单元格内容的后面。", "The symbol goes behind what the cell holds."],
  dlgClose: ["关闭", "Close"],
});

interface SymbolSet {
  readonly id: string;
  readonly label: Text;
  readonly symbols: readonly string[];
}

const SYMBOL_SETS: readonly SymbolSet[] = [
  { id: "common", label: t.common, symbols: [..."✓✔✗✘★☆●○■□◆◇▲△▼▽♀♂☎✉☑☒♪♥♦♣♠©®™§¶†‡"] },
  { id: "currency", label: t.currency, symbols: [..."¥€$£¢₩₽₹฿₫₪₱₺₴₦₿"] },
  { id: "math", label: t.math, symbols: [..."±×÷≈≠≤≥≡∞√∑∏∫∂∆∇∈∉⊂⊃∪∩∧∨¬∀∃∠⊥∥∝°′″‰½⅓⅔¼¾²³"] },
  { id: "arrows", label: t.arrows, symbols: [..."←↑→↓↔↕↖↗↘↙⇐⇑⇒⇓⇔↩↪↺↻➔➜➤"] },
  { id: "greek", label: t.greek, symbols: [..."αβγδεζηθικλμνξοπρστυφχψωΓΔΘΛΞΠΣΦΨΩ"] },
  { id: "numbers", label: t.numbers, symbols: [..."①②③④⑤⑥⑦⑧⑨⑩ⅠⅡⅢⅣⅤⅥⅦⅧⅨⅩ⑴⑵⑶⑷⑸㈠㈡㈢㈣㈤"] },
  { id: "units", label: t.units, symbols: [..."℃℉㎜㎝㎞㎡㎎㎏㏄µΩ℅№"] },
  { id: "punctuation", label: t.punctuation, symbols: [..."、。·…—～《》〈〉「」『』【】〔〕“”‘’※〃々"] },
];

interface SymbolDialogProps {
  readonly onInsert: (symbol: string) => void;
  readonly onClose: () => void;
}

export function SymbolDialog({ onInsert, onClose }: SymbolDialogProps) {
  const [chosen, setChosen] = useState(SYMBOL_SETS[0]?.id ?? "");
  const symbols = SYMBOL_SETS.find(({ id }) => id === chosen)?.symbols ?? [];
  return (
    <Dialog
      title={t.dlgSymbolTitle()}
      width={480}
      closesOnBackdrop
      onClose={onClose}
      footer={<Button onClick={onClose}>{t.dlgClose()}</Button>}
    >
      <Tabs
        label={t.dlgSymbolTitle()}
        items={SYMBOL_SETS.map(({ id, label }) => ({ value: id, label: textOf(label) }))}
        value={chosen}
        onChange={setChosen}
      >
        <div className={styles.symbols}>
          {symbols.map((symbol) => (
            <Tooltip key={symbol} content={t.dlgSymbolInsertHint({ symbol })}>
              <button type="button" onClick={() => onInsert(symbol)}>
                {symbol}
              </button>
            </Tooltip>
          ))}
        </div>
      </Tabs>
      <p className={styles.note}>{t.dlgSymbolNote()}</p>
    </Dialog>
  );
}
