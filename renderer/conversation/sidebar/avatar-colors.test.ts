import { expect, test } from "vitest";
import { avatarColors } from "./avatar-colors.ts";

test("a name's colour doesn't depend on its case and spaces, and differs from other names' colours", () => {
  expect(avatarColors(" Li Lei ")).toEqual(avatarColors("li lei"));
  expect(avatarColors(" ")).toEqual(avatarColors("empty"));
  expect(new Set(["李雷", "韩梅梅", "li lei", "empty"].map((name) => avatarColors(name).color)).size).toBe(4);
});
