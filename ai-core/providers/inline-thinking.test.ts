import { expect, test } from "vitest";
import { InlineThinking } from "./inline-thinking.ts";

test.each([
  ["\n<think>\n先想 a < b\n</think>\n\n答案 </think>", "先想 a < b", "答案 </think>"],
  ["<think></think>好", "", "好"],
  ["<thinking> 是标签", "", "<thinking> 是标签"],
  ["  代码 <think>", "", "  代码 <think>"],
  ["<think>没想完 </th", "没想完 </th", ""],
  ["<thi", "", "<thi"],
])("from %j, %j is read as thinking and %j as text, wherever the stream is divided", (whole, thought, said) => {
  for (const length of [1, 3, whole.length]) {
    const thinking = new InlineThinking();
    const pieces = whole.match(new RegExp(`[^]{1,${length}}`, "g")) ?? [];
    const events = [...pieces.flatMap((piece) => thinking.take(piece)), ...thinking.end()];
    const textOf = (type: string) =>
      events.flatMap((event) => (event.type === type && "text" in event ? event.text : []));
    expect([textOf("thinking").join("").trim(), textOf("delta").join("")]).toEqual([thought, said]);
  }
});
