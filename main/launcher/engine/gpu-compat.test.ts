import { expect, test } from "vitest";
import { folderWith } from "../../base/testing/folder-with.ts";
import { GpuCompatibility } from "./gpu-compat.ts";

/** One run of the program, whose GPU process crashes at these moments. */
function run(folder: string, crashes: readonly number[], args: string[] = [], env = {}) {
  const gpu = new GpuCompatibility(folder, args, env);
  const { hardwareAcceleration, sandbox } = gpu.engineSettings();
  let restarts = 0;
  for (const at of crashes) gpu.handleChildProcessGone({ type: "gpu", reason: "crashed" }, () => restarts++, at);
  return [hardwareAcceleration ? (sandbox ? 0 : 2) : 1, restarts];
}

test("two crashes within a minute lead to the next tier, once in each run, up to the second one; a reset ends this", () => {
  const folder = folderWith();
  expect(run(folder, [0, 60_001])).toEqual([0, 0]);
  expect(run(folder, [0, 60_000, 60_001, 60_002])).toEqual([0, 1]);
  expect(run(folder, [0, 1], [], { QUORVEL_GPU_COMPAT: "2" })).toEqual([2, 0]);
  expect(run(folder, [0, 1])).toEqual([1, 1]);
  expect(run(folder, [0, 1])).toEqual([2, 0]);
  expect(run(folder, [], ["--gpu-compat-reset"])).toEqual([0, 0]);
});

test("a damaged flag counts as the first tier, and if it can't be written, there is no restart", () => {
  expect(run(folderWith({ "gpu-compat.flag.json": "" }), [])).toEqual([1, 0]);
  expect(run(folderWith({ "gpu-compat.flag.json/inside": "" }), [0, 1])).toEqual([1, 0]);
});
