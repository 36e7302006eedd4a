import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  agent: ["智能体", "The agent"],
});
