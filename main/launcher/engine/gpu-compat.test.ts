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

test("two crashes within a minute climb one tier a run, up to the second; a reset goes back", () => {
  const folder = folderWith();
  expect(run(folder, [0, 60_001])).toEqual([0, 0]);
  expect(run(folder, [0, 60_000, 60_001, 60_002])).toEqual([0, 1]);
  expect(run(folder, [0, 1], [], { QUORVEL_GPU_COMPAT: "2" })).toEqual([2, 0]);
  expect(run(folder, [0, 1])).toEqual([1, 1]);
  expect(run(folder, [0, 1])).toEqual([2, 0]);
  expect(run(folder, [], ["--gpu-compat-reset"])).toEqual([0, 0]);
});

test("a damaged flag is the first tier, and one that can't be written restarts nothing", () => {
  expect(run(folderWith({ "gpu-compat.flag.json": "" }), [])).toEqual([1, 0]);
  expect(run(folderWith({ "gpu-compat.flag.json/inside": "" }), [0, 1])).toEqual([1, 0]);
});
