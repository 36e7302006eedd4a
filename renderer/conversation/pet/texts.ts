import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  agent: ["助手", "The agent"],
});
