import { once } from "node:events";
import { readdirSync, readFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { dirname } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { scratchSite } from "../testing/scratch-site.ts";
import { handleUpdateInstall, type UpdateInstallerContext } from "./hand-off.ts";

const REQUEST = { taskId: "version-2.0+a", handoffToken: "t".repeat(43) };
const READY = { status: "success", filePath: "/downloads/Setup.DMG" };

interface Case {
  readonly answer?: unknown;
  readonly status?: number;
  readonly system?: NodeJS.Platform;
  readonly context?: Partial<UpdateInstallerContext>;
}

/**
 * Runs an update. The update service returns one answer. The launcher records its calls, and agrees unless the test
 * case says otherwise.
 */
async function handOff({ answer = READY, status = 200, system = "win32", context }: Case) {
  const site = scratchSite();
  vi.stubEnv("LOCALAPPDATA", site.path("local"));
  onTestFinished(() => void vi.unstubAllEnvs());
  site.write("tools/node/node.exe", "the runtime");
  site.write("scripts/update-executor.mjs", "the script");

  const asked: string[] = [];
  const service = createServer(({ url = "" }, response) => {
    asked.push(url);
    response.writeHead(status).end(typeof answer === "string" ? answer : JSON.stringify(answer));
  }).listen(0, "127.0.0.1");
  onTestFinished(() => void service.close());
  await once(service, "listening");

  const told: string[] = [];
  const agree =
    <Answer>(what: string, reply: Answer) =>
    async () => {
      told.push(what);
      return reply;
    };
  const requestUpdateExit = vi.fn(() => true);
  const failed = await handleUpdateInstall(REQUEST, {
    installation: { root: site.root, system },
    apiUrl: `HTTP://127.0.0.1:${(service.address() as AddressInfo).port}/`,
    onUpdateTransactionStart: () => told.push("start") > 0,
    onUpdateTransactionAbort: ({ code }) => void told.push(`abort ${code}`),
    waitForBackendRecovery: agree("wait", undefined),
    prepareUpdate: agree("prepare", true),
    verifyUpdate: agree("verify", true),
    cancelPreparedShutdown: agree("roll back", undefined),
    requestUpdateExit,
    openPath: agree("open", { ok: true }),
    ...context,
  });
  return { failed, told: told.join(", "), asked, requestUpdateExit };
}

test("the installer that the service names goes to an executor outside the installation", async () => {
  const { failed, told, asked, requestUpdateExit } = await handOff({});
  expect([failed, told]).toEqual([undefined, "start, wait, prepare, verify"]);
  expect(asked).toEqual([`/api/download/install-ready?taskId=version-2.0%2Ba&handoffToken=${REQUEST.handoffToken}`]);
  const [launch] = requestUpdateExit.mock.calls[0] as unknown as Parameters<
    UpdateInstallerContext["requestUpdateExit"]
  >;
  expect(launch).toMatchObject({ installerPath: READY.filePath, expectedVersion: "2.0+a" });
  expect(readFileSync(launch!.executablePath, "utf8")).toBe("the runtime");
  expect(readdirSync(dirname(launch!.scriptPath))).toEqual(["LumaroUpdateExecutor.exe", "update-executor.mjs"]);
});

test("on macOS the system opens the package instead", async () => {
  const { failed, told, requestUpdateExit } = await handOff({ system: "darwin" });
  expect([failed, told, requestUpdateExit.mock.calls]).toEqual([
    undefined,
    "start, wait, prepare, open",
    [[undefined]],
  ]);
});

const no = async () => false;
const fail = async () => {
  throw new Error("why");
};

test.each<[Case, string, string, string]>([
  [{ context: { apiUrl: "https://localhost:1/" } }, "NON_LOOPBACK", "not loopback", ""],
  [{ context: { apiUrl: "https://127.0.0.1.example/" } }, "NON_LOOPBACK", "not loopback", ""],
  [{ context: { onUpdateTransactionStart: () => false } }, "LIFECYCLE_CONFLICT", "already in progress", ""],
  [{ context: { waitForBackendRecovery: fail } }, "LIFECYCLE_CONFLICT", "why", "start"],
  [{ status: 501 }, "INSTALLER_NOT_READY", "returned status 501", "start, wait"],
  [{ answer: "<html>" }, "INSTALLER_NOT_READY", "returned non-JSON", "start, wait"],
  [{ answer: null }, "INSTALLER_NOT_READY", "did not return a filePath", "start, wait"],
  [{ answer: { ...READY, filePath: "" } }, "INSTALLER_NOT_READY", "did not return a filePath", "start, wait"],
  [{ answer: { error: "digest differs" } }, "INSTALLER_NOT_READY", "digest differs", "start, wait"],
  [{ context: { prepareUpdate: no } }, "SHUTDOWN_CANCELLED", "cancelled by an open document", "start, wait"],
  [{ context: { prepareUpdate: fail } }, "INTERNAL_ERROR", "why", "start, wait"],
  [{ system: "linux" }, "SPAWN_FAILED", "runtime missing", "start, wait, prepare, roll back"],
  [{ context: { verifyUpdate: fail } }, "INTERNAL_ERROR", "why", "start, wait, prepare, roll back"],
  [{ context: { verifyUpdate: no } }, "RECOVERY_CHANGED", "Recovery changed", "start, wait, prepare, roll back"],
  [
    { context: { requestUpdateExit: () => false, cancelPreparedShutdown: fail } },
    "LIFECYCLE_CONFLICT",
    "already pending",
    "start, wait, prepare, verify",
  ],
  [
    { system: "darwin", answer: { ...READY, filePath: "/x.pkg" } },
    "UNSUPPORTED_INSTALLER",
    "/x.pkg",
    "start, wait, prepare, roll back",
  ],
  [
    { system: "darwin", context: { openPath: async () => ({ ok: false, message: "damaged" }) } },
    "OPEN_FAILED",
    "damaged",
    "start, wait, prepare, roll back",
  ],
])("with %j it fails as %s, and releases everything", async (given, code, message, steps) => {
  const { failed, told } = await handOff(given);
  expect(failed).toEqual({ code, message: expect.stringContaining(message) });
  expect(told).toBe(steps && `${steps}, abort ${code}`);
});
