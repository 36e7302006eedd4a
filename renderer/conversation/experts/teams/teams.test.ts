import { expect, test } from "vitest";
import { describeTeam } from "./describe-team.ts";
import { problemsOf } from "./new-team.ts";

const NAMES: Record<string, string> = { a: "甲", b: "乙", c: "丙" };
const nameOf = (id: string) => NAMES[id];

test.each([
  ["   ", ["a", "b", "c"], nameOf, "包含以下成员：甲、乙、丙"],
  [" 查账 ", ["a"], nameOf, "查账"],
  ["", ["a", "gone"], nameOf, "包含 2 位成员"],
  ["", ["a", "b"], undefined, "包含 2 位成员"],
  ["", [], nameOf, "暂无描述"],
])("a team that says %j of itself, with %j in it", (description, ids, names, text) => {
  expect(describeTeam({ description, members: ids.map((expertId) => ({ expertId })) }, names)).toBe(text);
});

test.each([
  [" ", ["a"], { name: "请输入专家团名称", members: "请至少选择 2 位专家" }],
  ["调研@团", ["a", "b"], { name: "名称不能包含 @" }],
  ["调研团", ["a", "b"], {}],
])("what is wrong with the team %j of %j", (displayName, members, problems) => {
  expect(problemsOf({ displayName, members, description: "", summonPrompt: "" })).toEqual(problems);
});
