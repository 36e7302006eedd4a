import { chmodSync, mkdirSync, readdirSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder, threadWithModel } from "../testing/rig.ts";
import { newFileMode } from "./openness.ts";

/** The files and folders that other users of the computer could read or enter. */
function open(folder: string): string[] {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(
    (entry) => !entry.isSymbolicLink(),
  );
  return entries.filter((entry) => statSync(join(entry.parentPath, entry.name)).mode & 0o077).map(({ name }) => name);
}

test.skipIf(process.platform === "win32")(
  "other users of the computer can't read a conversation's files, also those of earlier versions",
  async () => {
    const { client, dataRoot, projectPath, run, restart } = await threadWithModel();
    await client.upload("附件.txt", "内部资料");
    await run(["write_file", { path: "output/新/报告.md", content: "# 报告" }]);
    const rooms = () => ["projects", "uploads"].map((name) => join(dataRoot, name));
    expect(rooms().flatMap(open)).toEqual([]);

    mkdirSync(join(projectPath, "old"));
    writeFileSync(join(projectPath, "old", "script.sh"), "", { mode: 0o755 });
    for (const path of [join(projectPath, "old"), projectPath, ...rooms()]) chmodSync(path, 0o755);
    await restart();
    expect([...rooms().flatMap(open), ...rooms().filter((room) => statSync(room).mode & 0o077)]).toEqual([]);
    expect(statSync(join(projectPath, "old", "script.sh")).mode & 0o777).toBe(0o700);
  },
);

test.skipIf(process.platform === "win32")("results in a folder that colleagues share are open to them", async () => {
  const shared = temporaryFolder();
  chmodSync(shared, 0o755);
  expect(await newFileMode(join(shared, "output", "报告.md"))).toBe(0o644);
});
