import { expect, test } from "vitest";
import { pickTemplateLeadMember } from "./lead-member.ts";

const member = (id: string, catId?: string, name = "", icon = "") => ({
  id,
  name,
  icon,
  ...(catId !== undefined && { catId }),
});
const experts = new Map([["expert-tax", { displayName: " 税务顾问 ", avatar: "/tax.png" }]]);
const agents = new Map([["opus", { displayName: "办公智能体", avatar: "  " }]]);

test.each([
  [
    "an agent by its current name, with the template's picture",
    [member("opus", undefined, "旧名", " /opus.png ")],
    { kind: "agent", id: "opus", displayName: "办公智能体", avatar: "/opus.png" },
  ],
  [
    "an expert whose id is the second one",
    [member("tax", " expert-tax ", "税务")],
    { kind: "expert", id: "expert-tax", displayName: "税务顾问", avatar: "/tax.png" },
  ],
  [
    "whoever has an id, past those without",
    [member(" ", ""), member("", "codex")],
    { kind: "agent", id: "codex", displayName: "codex" },
  ],
  ["nobody", [member(" ")], undefined],
])("asks %s", (_, members, lead) => {
  expect(
    pickTemplateLeadMember(
      members,
      (id) => experts.get(id),
      (id) => agents.get(id),
    ),
  ).toEqual(lead);
});
