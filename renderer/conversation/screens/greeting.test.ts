import { expect, test } from "vitest";
import { greetingFor } from "./greeting.ts";

test.each([
  [5, "晚上好", "2026-2-28:evening"],
  [6, "早安", "2026-3-1:morning"],
  [12, "下午好", "2026-3-1:afternoon"],
  [18, "晚上好", "2026-3-1:evening"],
])("on the first of March at %i o'clock", (hour, beginning, period) => {
  const { message, periodKey } = greetingFor(new Date(2026, 2, 1, hour));
  expect([message.split("，")[0], periodKey]).toEqual([beginning, `quorvel-greeting:${period}`]);
});
