import { expect, test } from "vitest";
import type { TeamMemberProfile } from "../../../shared/conversation/index.ts";
import { buildTeamMemberRoster } from "./team-roster.ts";

const ANNA: TeamMemberProfile = {
  expertId: "e1",
  memberName: "writer",
  displayName: " 安娜 ",
  avatar: "/avatars/a.png",
  personality: "细致",
  isLeader: true,
};

test.each([
  ["by name, before the expert", { memberName: "writer", expertId: "e9", avatar: " " }, { ...ANNA, expertId: "e9" }],
  [
    "by expert",
    { memberName: "作者", expertId: "e1", isLeader: false },
    { ...ANNA, memberName: "作者", isLeader: false },
  ],
  ["not at all", { memberName: "新人", personality: "" }, { expertId: "新人", memberName: "新人", isLeader: false }],
])("a member that is known %s", (_, entry, member) => {
  const blank = { displayName: "", avatar: "", personality: "" };
  const [found] = buildTeamMemberRoster([ANNA], [entry]);
  expect(found).toEqual({ ...blank, ...member, displayName: "displayName" in member ? "安娜" : "" });
});
