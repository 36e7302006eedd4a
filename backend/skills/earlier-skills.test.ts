import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { startRig } from "../testing/rig.ts";

test("skills of an earlier release are imported once, after all were copied, and don't replace the person's own", async () => {
  const { client, dataRoot, restart } = await startRig();
  const write = (name: string, text: string) => {
    mkdirSync(dirname(join(dataRoot, name)), { recursive: true });
    writeFileSync(join(dataRoot, name), text);
  };
  const descriptions = async () =>
    Object.fromEntries(
      (await client.call("skills", {})).skills
        .filter(({ source }) => source === "local")
        .map(({ name, description }) => [name, description]),
    );
  const arrive = (sourceFingerprint: string) =>
    write("macos-legacy-sync-cursor.json", JSON.stringify({ schemaVersion: 1, sourceFingerprint }));
  for (const name of ["weekly", "minutes"])
    write(`runtime/.quorvel/skills/${name}/SKILL.md`, `---\ndescription: earlier\n---\n`);
  write("runtime/.quorvel/skills/no-skill/a.md", "");
  write("skills/minutes/SKILL.md", "---\ndescription: own\n---\n");
  await restart();
  expect(await descriptions()).toEqual({ minutes: "own" });

  arrive("one");
  await restart();
  expect(await descriptions()).toEqual({ minutes: "own", weekly: "earlier" });
  await client.call("deleteSkill", { query: { name: "weekly" } });
  await restart();
  expect(await descriptions()).toEqual({ minutes: "own" });
  arrive("another");
  await restart();
  expect(await descriptions()).toEqual({ minutes: "own", weekly: "earlier" });
});
