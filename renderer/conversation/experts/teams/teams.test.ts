import { expect, test } from "vitest";
import { seedAgentRecords } from "../../../../shared/conversation/index.ts";
import { normalizeExpertRecords } from "../../agents/expert-catalogue.ts";
import { describeTeam } from "./describe-team.ts";
import { problemsOf } from "./new-team.ts";
import { buildTeamScenarios } from "./scenarios.ts";

const NAMES: Record<string, string> = { a: "甲", b: "乙", c: "丙" };
const nameOf = (id: string) => NAMES[id];

test.each([
  ["   ", ["a", "b", "c"], nameOf, "包含以下成员：甲、乙、丙"],
  [" 查账 ", ["a"], nameOf, "查账"],
  ["", ["a", "gone"], nameOf, "包含 2 位成员"],
  ["", ["a", "b"], undefined, "包含 2 位成员"],
  ["", [], nameOf, "暂无描述"],
])("a team with the description %j and the member %j", (description, ids, names, text) => {
  expect(describeTeam({ description, members: ids.map((expertId) => ({ expertId })) }, names)).toBe(text);
});

test.each([
  [" ", ["a"], { name: "请输入专家团名称", members: "请至少选择 2 位专家" }],
  ["调研@团", ["a", "b"], { name: "名称不能包含 @" }],
  ["调研团", ["a", "b"], {}],
])("what is wrong with the team %j of %j", (displayName, members, problems) => {
  expect(problemsOf({ displayName, members, description: "", summonPrompt: "" })).toEqual(problems);
});

test("a scenario lists only members that exist, and is left out if there are none", () => {
  const scenario = (id: string, ...ids: string[]) => {
    return { id, displayName: id, description: "", members: ids.map((expertId) => ({ expertId })) };
  };
  const [helper] = seedAgentRecords();
  const taken = { ...helper!, id: "own", marketId: "tax" };
  const market = normalizeExpertRecords([{ expertId: "tax" }, { expertId: "trip" }]);
  const scenarios = [scenario("money", "tax", "gone", "trip"), scenario("nobody", "gone")];
  expect(buildTeamScenarios([taken], market, scenarios)).toEqual([
    {
      ...scenario("money"),
      members: [
        { kind: "agent", agent: taken },
        { kind: "market", expert: market[1] },
      ],
    },
  ]);
});
