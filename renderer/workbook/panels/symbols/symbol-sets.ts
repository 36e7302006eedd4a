import { defineMessages, type Text } from "../../../ui-kit/index.ts";

const t = defineMessages({
  common: ["常用", "Common"],
  currency: ["货币", "Currency"],
  math: ["数学", "Maths"],
  arrows: ["箭头", "Arrows"],
  greek: ["希腊字母", "Greek"],
  numbers: ["序号", "Numbers"],
  units: ["单位", "Units"],
  punctuation: ["标点", "Punctuation"],
});

interface SymbolSet {
  readonly id: string;
  readonly label: Text;
  readonly symbols: readonly string[];
}

export const SYMBOL_SETS: readonly SymbolSet[] = [
  { id: "common", label: t.common, symbols: [..."✓✔✗✘★☆●○■□◆◇▲△▼▽♀♂☎✉☑☒♪♥♦♣♠©®™§¶†‡"] },
  { id: "currency", label: t.currency, symbols: [..."¥€$£¢₩₽₹฿₫₪₱₺₴₦₿"] },
  { id: "math", label: t.math, symbols: [..."±×÷≈≠≤≥≡∞√∑∏∫∂∆∇∈∉⊂⊃∪∩∧∨¬∀∃∠⊥∥∝°′″‰½⅓⅔¼¾²³"] },
  { id: "arrows", label: t.arrows, symbols: [..."←↑→↓↔↕↖↗↘↙⇐⇑⇒⇓⇔↩↪↺↻➔➜➤"] },
  { id: "greek", label: t.greek, symbols: [..."αβγδεζηθικλμνξοπρστυφχψωΓΔΘΛΞΠΣΦΨΩ"] },
  { id: "numbers", label: t.numbers, symbols: [..."①②③④⑤⑥⑦⑧⑨⑩ⅠⅡⅢⅣⅤⅥⅦⅧⅨⅩ⑴⑵⑶⑷⑸㈠㈡㈢㈣㈤"] },
  { id: "units", label: t.units, symbols: [..."℃℉㎜㎝㎞㎡㎎㎏㏄µΩ℅№"] },
  { id: "punctuation", label: t.punctuation, symbols: [..."、。·…—～《》〈〉「」『』【】〔〕“”‘’※〃々"] },
];
