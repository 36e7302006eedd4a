import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { isPidAlive } from "@quorvel/service-host";
import { describe, expect, onTestFinished, test } from "vitest";
import { runUnobserved } from "../../../shared/index.ts";
import { eventually, scratchSite } from "../testing/scratch-site.ts";
import { DeferredUpdateController, deferredUpdateEffect, spawnDeferredUpdateExecutor } from "./executor.ts";

const ARGUMENTS =
  /^--installer .*setup\.exe --parent-pid (\d+) --app-exe \S+ --expected-version 2\.0 --commit-marker (\S+) --effect-id (\S+) --commit-nonce ([\w-]{43})$/;

/** An executor that records its arguments, and whether its marker existed already. */
function recordingExecutor() {
  const site = scratchSite();
  site.writeProgram(
    "runtime",
    `const marker = args[args.indexOf("--commit-marker") + 1];
     const call = { pid: process.pid, args: args.slice(1).join(" "), isReleased: fs.existsSync(marker) };
     fs.writeFileSync(args[0] + ".tmp", JSON.stringify(call));
     fs.renameSync(args[0] + ".tmp", args[0] + ".called");
     setInterval(() => {}, 1000);`,
  );
  const launch = {
    executablePath: site.path("runtime"),
    scriptPath: site.write("staged/executor.mjs", ""),
    installerPath: site.path("setup.exe"),
    expectedVersion: "2.0",
  };
  const call = () =>
    eventually(() => {
      const { pid, args, isReleased } = JSON.parse(readFileSync(`${launch.scriptPath}.called`, "utf8"));
      onTestFinished(() => runUnobserved(() => process.kill(pid, "SIGKILL")));
      const [, parentPid, marker = "", effectId, nonce] = ARGUMENTS.exec(args) ?? [args];
      return { pid: Number(pid), isReleased, marker, promised: { effectId, nonce, parentPid: Number(parentPid) } };
    });
  return { launch, call, site };
}

describe.skipIf(process.platform === "win32")("an update's executor", () => {
  test("waits after it was armed, and only it can read the permission of the commit", async () => {
    const { launch, call } = recordingExecutor();
    const updates = new DeferredUpdateController();
    const handle = await updates.arm(deferredUpdateEffect(launch));
    const { pid, isReleased, marker, promised } = await call();
    expect([isReleased, existsSync(marker), promised.parentPid]).toEqual([false, false, process.pid]);

    expect([await updates.commit(handle), await updates.commit(handle)]).toEqual([true, true]);
    expect(JSON.parse(readFileSync(marker, "utf8"))).toEqual({ schemaVersion: 1, ...promised });
    expect(statSync(marker).mode & 0o77).toBe(0);
    await expect(updates.abort(handle)).rejects.toThrow("cannot be aborted");
    expect(isPidAlive(pid)).toBe(true);
  });

  test("is ended when the update may not be committed any more", async () => {
    const { launch, call, site } = recordingExecutor();
    const updates = new DeferredUpdateController(() => false);
    const handle = await updates.arm(deferredUpdateEffect(launch));
    const { pid } = await call();
    expect(await updates.commit(handle)).toBe(false);
    await eventually(() => expect(isPidAlive(pid)).toBe(false));
    expect(readdirSync(site.path("staged")).filter((name) => name.startsWith("commit-"))).toEqual([]);
    await expect(updates.commit(handle)).rejects.toThrow("Unknown armed update handle");
  });

  test("finds its permission if it is started without being armed", async () => {
    const { launch, call } = recordingExecutor();
    const pid = await spawnDeferredUpdateExecutor(launch);
    expect(await call()).toMatchObject({ pid, isReleased: true });
  });

  test("one that can't start is an error", async () => {
    const { launch } = recordingExecutor();
    const missing = { ...launch, executablePath: "/nowhere" };
    await expect(new DeferredUpdateController().arm(deferredUpdateEffect(missing))).rejects.toThrow("ENOENT");
    await expect(spawnDeferredUpdateExecutor(missing)).rejects.toThrow("ENOENT");
    await expect(new DeferredUpdateController().arm({ executable: "x", args: [] })).rejects.toThrow("missing");
  });
});
