import type { EditorState } from "prosemirror-state";
import { expect, test } from "vitest";
import { composerTextOf, contentOf, schema } from "../editor/document.ts";
import { createEditorState } from "../editor/editor.tsx";
import { asksForSlides } from "./slides-choice.ts";
import { chooseQuickAction, insertPrompt } from "./token.ts";

const stateOf = (text: string) => createEditorState(schema.node("doc", null, contentOf(text)));
const textOf = ({ doc }: Pick<EditorState, "doc">) => composerTextOf(doc.content);

test("a text has at most one quick action, which comes first", () => {
  const typed = stateOf("做汇报 /幻");
  const first = typed.apply(chooseQuickAction(typed, "幻灯片", { start: 4, end: 6 }));
  expect(textOf(first)).toBe("[[quick_action:幻灯片]] 做汇报 ");
  expect(first.selection.head).toBe(first.doc.content.size);
  const other = first.apply(chooseQuickAction(first, "智能网页"));
  expect(textOf(other)).toBe("[[quick_action:智能网页]] 做汇报 ");
  expect(textOf(other.apply(chooseQuickAction(other, undefined)))).toBe("做汇报 ");
});

test("a suggested prompt replaces the text, but not the chips", () => {
  const state = stateOf("[[quick_action:幻灯片]] [[skill:周报]]旧的");
  const { doc } = insertPrompt(state, "为{{客户}}做{{hint:主题}}");
  expect(textOf({ doc })).toBe("[[quick_action:幻灯片]] [[skill:周报]] 为客户做");
});

test.each([
  ["[[quick_action:幻灯片]] 汇报", true],
  ["[[skill:my-PPT-style]] 汇报", true],
  ["[[skill:周报]] 做 ppt", false],
])("whether %j asks for a presentation", (text, asks) => expect(asksForSlides(text)).toBe(asks));
