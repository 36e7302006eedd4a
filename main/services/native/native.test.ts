import { once } from "node:events";
import { utimesSync } from "node:fs";
import { createServer, type Socket } from "node:net";
import { requestNativeServiceHostCommand } from "@quorvel/service-host";
import { describe, expect, onTestFinished, test } from "vitest";
import { describeExitCode, runNativeDpapiHelper, type Site } from "../index.ts";
import { installedSite } from "../testing/installed-site.ts";
import { scratchSite } from "../testing/scratch-site.ts";
import { readLifecycleEventsSince, readNativeStartupFailure } from "./diagnostics.ts";
import { classifyServiceHostDeath, type ServiceHostDeathEvidence } from "./exit-code.ts";

const onWindows = process.platform === "win32";

test.each<[ServiceHostDeathEvidence, string]>([
  [{ exitCode: 0xc0000005, lifecycleEvents: ["shutdown_complete"] }, "crash"],
  [{ exitCode: null, signal: "SIGSEGV" }, "crash"],
  [{ exitCode: 0, lifecycleEvents: ["host_started", "shutdown_requested"] }, "self-exit"],
  [{ exitCode: -1, lifecycleEvents: ["host_started"] }, "external-termination"],
  [{ exitCode: 0, hostFileExists: false }, "external-file-removed"],
  [{ exitCode: 1 }, "unknown"],
  [{ exitCode: null }, "unknown"],
])("the death %j is %s", (evidence, kind) => {
  expect(classifyServiceHostDeath(evidence)).toBe(kind);
});

test.each([
  [0, null, "clean exit (dec=0, hex=0x0)"],
  [-1, null, "unclassified (dec=-1, hex=0xffffffff)"],
  [null, "SIGTERM", "terminated by signal SIGTERM"],
])("the exit %s %s reads %s", (code, signal, text) => {
  expect(describeExitCode(code, signal)).toBe(text);
});

test("diagnostics keep to one instance, to fresh files and to the run folder", () => {
  const site = scratchSite();
  const write = (name: string, content: string | object) => site.write(`data/run/windows/${name}`, content);
  const ours = JSON.stringify({ time: "2030-01-01T00:00:00Z", event: "startup_failed", instanceId: "ours" });
  const theirs = JSON.stringify({ time: "2020-01-01T00:00:00Z", event: "shutdown_complete", instanceId: "theirs" });
  write("lifecycle.ndjson", `${theirs}\r\n{torn\n${ours}\n`);
  write("startup-failure.json", { instanceId: "theirs" });
  const outside = site.write("data/secret.txt", "secret");
  write("runtime-state.json", {
    InstanceId: "ours",
    ApiLogPath: "logs/api.log",
    WebLogPath: "../../secret.txt",
    logPaths: { api: outside },
  });
  write("logs/api.log", `${"a".repeat(9000)}z`);
  utimesSync(write("web-stderr.log", "old"), 97.5, 97.5);
  utimesSync(write("api-stderr.log", " recent "), 98.5, 98.5);

  expect(readNativeStartupFailure(site, { expectedInstanceId: "ours", notBeforeMs: 100_000 })).toBe(
    `lifecycle.ndjson: ${ours} | api-stderr.log: recent | api.log: ${"a".repeat(8191)}z`,
  );
  expect(readNativeStartupFailure(site)).toMatch(/^startup-failure.json: .*shutdown_complete/s);
  expect(readLifecycleEventsSince(site, Date.parse("2030-01-01T00:00:00Z"))).toEqual(["startup_failed"]);
});

describe.skipIf(onWindows)("the control pipe", () => {
  const ID = btoa("me");

  test.each<[string, (socket: Socket) => void, object]>([
    [
      "a reply in pieces",
      (socket) => socket.write("v1\tok\t", () => socket.write(`${ID}\t${btoa("ready")}\r\nmore\n`)),
      { accepted: true, state: "ready", errorCode: "" },
    ],
    [
      "another instance",
      (socket) => socket.write(`v1\tok\tAA==\t\t${btoa("CODE")}\n`),
      { accepted: false, error: "CODE" },
    ],
    ["an empty line", (socket) => socket.write("\n"), { accepted: false, error: "invalid status response" }],
    ["a hang-up", (socket) => socket.end(), { accepted: false, error: "named pipe closed before stop response" }],
  ])("copes with %s", async (_, reply, result) => {
    const pipeName = scratchSite().path("pipe");
    let frame = "";
    const server = createServer((socket) =>
      socket
        .on("error", () => socket.destroy())
        .once("data", (bytes) => {
          frame = String(bytes);
          reply(socket);
        }),
    );
    onTestFinished(() => void server.close());
    await once(server.listen(pipeName), "listening");
    const request = { system: "linux", pipeName, instanceId: "me", command: "Status", reason: "why" } as const;
    expect(await requestNativeServiceHostCommand({ ...request, timeoutMs: 60_000 })).toMatchObject(result);
    expect(frame).toMatch(/^v1\tbWU=\tStatus\t[\w+/=]+\td2h5\n$/);
  });
});

describe.skipIf(onWindows)("data protection", () => {
  const run = (installation: Site, mode: "protect" | "unprotect", inputBase64: string, timeoutMs = 60_000) =>
    runNativeDpapiHelper({ installation, mode: `dpapi-${mode}`, inputBase64, timeoutMs });

  test.runIf(process.platform === "linux")("works under the system's key, and fails plainly without one", async () => {
    const site = await installedSite();
    const plain = Buffer.from("会话").toString("base64");
    site.write("bin/secret-tool", "#!/bin/sh\nexit 2", 0o755);
    await expect(run(site, "protect", plain)).rejects.toThrow(/exited with code 1: .*no key store/);

    site.write("bin/secret-tool", `#!/bin/sh\necho ${"ab".repeat(32)}`);
    const sealed = await run(site, "protect", plain);
    expect(atob(sealed)).not.toContain(plain);
    expect(await run(site, "unprotect", sealed)).toBe(plain);
    await expect(run(site, "unprotect", plain)).rejects.toMatchObject({ code: "NATIVE_DPAPI_HELPER_FAILED" });
  });

  test.each([
    ["console.log(' ')", 60_000, /exited with code 0$/],
    ["console.error('a' + 'b'.repeat(2048)); process.exitCode = 3", 60_000, /exited with code 3: b{2048}$/],
    ["setInterval(() => {}, 1000)", 10, /timed out after 10ms$/],
  ])("an installed helper that does %s has failed", async (code, timeoutMs, message) => {
    const site = scratchSite({ system: "win32", packaged: true });
    site.writeProgram("QuorvelServiceHost.exe", code);
    site.write("QuorvelServiceHost.exe.config", "");
    await expect(run(site, "protect", "AA==", timeoutMs)).rejects.toThrow(message);
  });
});
