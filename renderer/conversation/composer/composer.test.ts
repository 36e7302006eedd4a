import { EditorState, TextSelection } from "prosemirror-state";
import { expect, test } from "vitest";
import { type AgentRecord, seedAgentRecords, TEAM_BREED_ID } from "../../../shared/conversation/index.ts";
import { mapValues } from "../../../shared/index.ts";
import { classifyComposerFiles } from "../attachments/accepted-files.ts";
import { composerTextOf, contentOf, positionalText, schema } from "./editor/document.ts";
import { appendLine, cutToLength, removeToken, replaceSelection } from "./editor/edits.ts";
import { parsePromptTemplate } from "./editor/template.ts";
import { buildPickerOptions } from "./menus/agent-options.ts";
import { detectMention, detectPathCompletion } from "./menus/triggers.ts";

function stateOf(text: string, caret = 0, isTemplate = false) {
  const doc = schema.node("doc", null, contentOf(text, isTemplate));
  return EditorState.create({ doc, selection: TextSelection.create(doc, caret) });
}

test.each([
  ["[[quick_action:网页]] 甲\n\n  乙", "甲\n\n  乙"],
  ["甲 [[quick_action:网页]] 乙  丙", "甲 乙  丙"],
  ["a[[quick_action:网页]] b [[skill:x]]", "a b [[skill:x]]"],
])("removing the chip of %j leaves the rest as it was", (text, rest) => {
  const state = stateOf(text);
  expect(composerTextOf(removeToken(state, positionalText(state.doc).indexOf("\ufffc")).doc.content)).toBe(rest);
});

test("a paste that is too long is shortened, without half characters or a loss of earlier text", () => {
  const before = stateOf("12345", 2);
  const state = before.apply(replaceSelection(before, "a\r\nb😀c"));
  expect(composerTextOf(cutToLength(state, 9)!.doc.content)).toBe("12a\nb345");
  expect(cutToLength(state, 11)).toBeUndefined();
});

test.each([
  ["", "甲条条\n乙"],
  ["下一", "下一条条\n甲\n乙"],
])("messages that return to the box while the person types after %j don't divide words", (typed, wanted) => {
  let state = stateOf(typed, typed.length);
  for (const returned of ["甲", "乙"]) {
    state = state.apply(appendLine(state, returned));
    state = state.apply(replaceSelection(state, "条"));
  }
  expect(composerTextOf(state.doc.content)).toBe(wanted);
});

test("the blanks of a template show their label until they are edited, hints aren't sent, and other braces are text", () => {
  const text = "写{{周报}}{{hint:篇幅}}，参考{{file:材料}}{{语气}}";
  expect(composerTextOf(stateOf(text).doc.content)).toBe(text);
  const { tr } = stateOf(text, 0, true);
  expect(composerTextOf(tr.doc.content)).toBe("写周报，参考语气");
  tr.setNodeAttribute(2, "typed", "一页").setNodeAttribute(7, "typed", "");
  expect(composerTextOf(tr.doc.content)).toBe("写周报一页，参考");
});

test.each([
  ["{{file:材料}}", { fileType: "document", formats: [] }],
  ["{{file:图:image:[png, jpg,]}}", { fileType: "image", formats: ["png", "jpg"] }],
  ["{{file:表:![exe]}}", { fileType: "document", formats: ["exe"], formatsExclude: true }],
])("%s", (text, fields) => {
  expect(parsePromptTemplate(text)).toEqual([{ type: "file", defaultText: expect.any(String), ...fields }]);
});

test.each([
  ["请＠办公|", "mention 办公"],
  ["@|后文", "mention "],
  ["a.b@qq|", undefined],
  ["@办公助理 |", undefined],
  ["看 /报|", "path 报"],
  ["看/| 后文", "path "],
  ["看 /报|告", undefined],
  ["./|", undefined],
  ["~/a/b|", undefined],
  ["https://a.cn/b|", undefined],
  ["3/4|", undefined],
])("what %j asks for", (marked, wanted) => {
  const [text, caret] = [marked.replace("|", ""), marked.indexOf("|")];
  const trigger = detectMention(text, caret) ?? detectPathCompletion(text, caret);
  expect(trigger && `${trigger.kind} ${trigger.query}`).toBe(wanted);
});

test("agents are listed once: pinned ones, the person's experts, built-in ones and teams, recently used ones first", () => {
  const expert = (id: string, displayName: string): AgentRecord => ({
    ...seedAgentRecords()[0]!,
    id,
    displayName,
    mentionPatterns: [`@${displayName}`],
    breedId: "finance",
    roleDescription: "",
    nickname: "",
    source: "runtime",
  });
  const team = { ...expert("t1", "调研团"), breedId: TEAM_BREED_ID };
  const agents = [...seedAgentRecords(), expert("e1", "报销"), expert("e2", "预算"), team];
  const ids = (query: string) =>
    buildPickerOptions(agents, query, { pinned: ["gemini", "gone"], recent: ["t1", "gemini", "e2"] }).map(
      ({ id }) => id,
    );
  expect(ids("")).toEqual(["gemini", "e2", "e1", "ombrelvarn", "opus", "codex", "t1"]);
  expect(ids(" OFFICE")).toEqual(["ombrelvarn", "opus"]);
  expect(ids("财务")).toEqual(["e2", "e1"]);
  expect(ids("专家团")).toEqual(["t1"]);
});

test("if there is a list of allowed formats, no other rule applies", () => {
  const files = ["a.PDF", "b.mp4", "c.exe", "d.txt"].map((name) => new File([], name));
  const names = (sorted: Record<string, File[]>) => mapValues(sorted, (list) => list.map(({ name }) => name).join());
  expect(names(classifyComposerFiles(files, { excludedFormats: ["TXT"] }))).toMatchObject({
    accepted: "a.PDF",
    rejectedMedia: "b.mp4",
    rejectedExecutable: "c.exe",
    rejectedFormat: "d.txt",
  });
  expect(names(classifyComposerFiles(files, { allowedFormats: ["mp4"] })).accepted).toBe("b.mp4");
});
