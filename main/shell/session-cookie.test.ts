import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Cookie, NewCookie } from "@quorvel/desktop";
import { describe, expect, it, vi } from "vitest";
import { recordingTools } from "../../packages/desktop/testing/recording-tools.ts";
import { describeInstallation } from "../base/index.ts";
import { injectMigratedSessionCookie, persistCurrentSessionCookie } from "./session-cookie.ts";

const PAGE = "https://127.0.0.1:4711/";
const LOGIN: Cookie = { name: "qv_sid", value: "SECRET", domain: "127.0.0.1", path: "/", secure: true, httpOnly: true };

function machine(system: NodeJS.Platform) {
  const tools = recordingTools();
  for (const name of ["LUMARO_USER_DATA_ROOT", "QUORVEL_LOG_DIR"]) vi.stubEnv(name, tools.home);
  // The simulated encryption swaps upper and lower case, so encrypting twice gives the original.
  tools.install("LumaroServiceHost.exe", "tr a-zA-Z A-Za-z");
  writeFileSync(join(tools.bin, "LumaroServiceHost.exe.config"), "");
  const installation = { ...describeInstallation(), system, root: tools.bin };
  const injected: NewCookie[] = [];
  const launcher = (...own: Cookie[]) => ({
    installation,
    app: { cookies: { get: async () => own, set: async (cookie: NewCookie) => void injected.push(cookie) } },
  });
  return {
    launcher,
    injected,
    file: join(tools.home, "session.cookie"),
    log: join(tools.home, "desktop-launcher.log"),
  };
}

describe.skipIf(process.platform === "win32")("the carried-over login", () => {
  it("is in a protected file on Windows, and never replaces the launcher's own login", async () => {
    const { launcher, injected, file } = machine("win32");
    await persistCurrentSessionCookie(launcher({ ...LOGIN, expires: 99.5 }), PAGE);
    const [magic, blob = ""] = readFileSync(file, "utf8").split("\n");
    expect([magic, atob(blob).includes("SECRET")]).toEqual(["QV-DPAPI-1", false]);
    await injectMigratedSessionCookie(launcher(LOGIN), PAGE);
    await injectMigratedSessionCookie(launcher(), PAGE);
    expect(injected).toMatchObject([{ url: "https://127.0.0.1:4711", value: "SECRET", expires: 99.5, httpOnly: true }]);
  });

  it("is never written on other systems, which only read a valid plain file", async () => {
    const { launcher, injected, file, log } = machine("darwin");
    await persistCurrentSessionCookie(launcher(LOGIN), PAGE);
    expect(existsSync(file)).toBe(false);
    for (const content of ['{"value":SECRET', '{"value":""}', '{"value":"old","expires":0}']) {
      writeFileSync(file, content);
      await injectMigratedSessionCookie(launcher(), "");
    }
    expect(injected.map(({ url, value, expires }) => [url, value, expires])).toEqual([
      ["https://127.0.0.1", "old", undefined],
    ]);
    expect(readFileSync(log, "utf8")).not.toContain("SECRET");
  });
});
