import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../testing/rig.ts";
import { listFiles } from "./list-files.ts";
import { readProjectFile } from "./read-file.ts";
import type { Tool } from "./tool.ts";

function project() {
  const root = temporaryFolder();
  const projectPath = join(root, "project");
  mkdirSync(join(projectPath, "input"), { recursive: true });
  const context = { projectPath, reply: { message: undefined, add() {} }, signal: new AbortController().signal };
  return { root, projectPath, run: async (tool: Tool, input: object) => tool.run(input, context) };
}

test("no path and no link leads out of the project folder", async () => {
  const { root, projectPath, run } = project();
  writeFileSync(join(root, "project.secret"), "secret");
  writeFileSync(join(projectPath, "input", "..a"), "mine");
  symlinkSync(root, join(projectPath, "out"), "junction");
  for (const path of ["../project.secret", join(root, "project.secret"), "out/project.secret", "input/../../absent"]) {
    await expect(run(readProjectFile, { path }), path).rejects.toThrow("outside the project folder");
  }
  await expect(run(listFiles, { path: "out" })).rejects.toThrow("outside the project folder");
  expect(await run(listFiles, {})).toBe("input/\nout (link)\ninput/..a (4 bytes)");
  expect(await run(readProjectFile, { path: "input/..a" })).toBe("mine");
});

test("text is read in its own encoding and in pieces, and nothing else is", async () => {
  const { projectPath, run } = project();
  const read = (content: Uint8Array | string, offset?: number) => {
    writeFileSync(join(projectPath, "file"), content);
    return run(readProjectFile, { path: "file", offset });
  };
  for (const hex of ["efbbbfe4b8ade69687", "d6d0cec4", "fffe2d4e8765"])
    expect(await read(Buffer.from(hex, "hex"))).toBe("中文");
  await expect(read(Buffer.from("504b030400", "hex"))).rejects.toThrow("not a text file");
  const long = `${"a".repeat(23_999)}😀end`;
  expect(await read(long)).toMatch(/a😀\n.*offset 24001\)$/);
  expect(await read(long, 24_001)).toBe("end");
  await expect(run(readProjectFile, {})).rejects.toThrow("Invalid input");
});
