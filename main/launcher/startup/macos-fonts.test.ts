import { readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../base/testing/folder-with.ts";
import { installMacosFonts } from "./macos-fonts.ts";

test("the bundled fonts are installed once, and never over the person's own", async () => {
  const fonts = "quorvel-skills/pptx-craft/packages/core/assets/fonts";
  const root = folderWith({ [`${fonts}/deep/New.TTF`]: "", [`${fonts}/Own.ttf`]: "ours", [`${fonts}/a.txt`]: "" });
  const home = folderWith({ "Library/Fonts/Own.ttf": "theirs" });
  const installed = join(home, "Library/Fonts");
  const install = () => installMacosFonts({ system: "darwin", root }, { home, userData: home });
  await install();
  expect(readdirSync(installed).sort()).toEqual(["New.TTF", "Own.ttf"]);
  expect(readFileSync(join(installed, "Own.ttf"), "utf8")).toBe("theirs");
  rmSync(join(installed, "New.TTF"));
  await install();
  expect(readdirSync(installed)).toEqual(["Own.ttf"]);
});
