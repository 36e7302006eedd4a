import { defineMessages } from "../../ui-kit/index.ts";

/** The layouts' names for people, by those that files commonly have. */
const NAMES: Readonly<Record<string, () => string>> = defineMessages({
  "Title Slide": ["标题幻灯片", "Title Slide"],
  "Title and Content": ["标题和内容", "Title and Content"],
  "Section Header": ["节标题", "Section Header"],
  "Two Content": ["两栏内容", "Two Content"],
  Comparison: ["比较", "Comparison"],
  "Title Only": ["仅标题", "Title Only"],
  Blank: ["空白", "Blank"],
  "Content with Caption": ["内容与标题", "Content with Caption"],
  "Picture with Caption": ["图片与标题", "Picture with Caption"],
  "Title and Vertical Text": ["标题和竖排文字", "Title and Vertical Text"],
  "Vertical Title and Text": ["竖排标题与文本", "Vertical Title and Text"],
});

/** The name of a layout for people. Files put a number before the name if several layouts have the same one. */
export function layoutName(name: string): string {
  const [number = ""] = /^\d+_/.exec(name) ?? [];
  const plain = name.slice(number.length);
  return number + ((Object.hasOwn(NAMES, plain) && NAMES[plain]?.()) || plain);
}
