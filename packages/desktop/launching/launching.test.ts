import { spawnSync } from "node:child_process";
import { appendFileSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, it } from "vitest";
import { DesktopApp } from "../index.ts";
import { recordingTools } from "../testing/recording-tools.ts";

const { system } = new DesktopApp({ name: "Example" });
const WINDOWS_COMMAND = ["C:\\Program Files\\node.exe", "C:\\App\\entry.js"];
const RUN_VALUE = "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run|/v|Example";

describe.runIf(process.platform === "linux")("being started by the system", () => {
  it.skipIf(spawnSync("xdg-mime", ["--version"]).error)("has xdg-open hand a scheme's addresses over", async () => {
    const tools = recordingTools();
    expect(await system.registerUrlScheme("example", [tools.install("program"), "entry.js"])).toEqual({ ok: true });
    const env = { PATH: process.env.PATH, HOME: tools.home, XDG_DATA_HOME: tools.home, XDG_CONFIG_HOME: tools.home };
    spawnSync("xdg-open", ["example://open?a=1&b=$(c)"], { env: { ...env, DISPLAY: ":none", DE: "generic" } });
    expect(tools.calls("program")).toEqual(["entry.js|example://open?a=1&b=$(c)"]);
  });

  it("registers a scheme on Windows with the whole command, and tells of a refusal", async () => {
    const tools = recordingTools();
    tools.install("reg");
    expect((await system.registerUrlScheme("example", WINDOWS_COMMAND, "win32")).ok).toBe(true);
    expect(tools.calls("reg").at(-1)).toBe(
      'add|HKCU\\Software\\Classes\\example\\shell\\open\\command|/ve|/d|"C:\\Program Files\\node.exe" "C:\\App\\entry.js" "%1"|/f',
    );
    tools.install("reg", "exit 1");
    expect((await system.registerUrlScheme("example", WINDOWS_COMMAND, "win32")).ok).toBe(false);
  });

  it.each([
    ["linux", "autostart/example.desktop", String.raw`Exec=/bin/node "/a b/\\$x 100%%&<.js"`],
    ["darwin", "Library/LaunchAgents/example.login.plist", "<string>/a b/$x 100%&amp;&lt;.js</string>"],
  ] as const)("keeps a login item on %s", async (platform, path, line) => {
    const { home } = recordingTools();
    const item = system.loginItem(["/bin/node", "/a b/$x 100%&<.js"], platform);
    await item.setEnabled(false);
    await item.setEnabled(true);
    expect(readFileSync(join(home, path), "utf8")).toContain(line);
    expect(await item.isEnabled()).toBe(true);
    expect(await system.loginItem(["/bin/node", "/moved/entry.js"], platform).isEnabled()).toBe(false);
    appendFileSync(join(home, path), "Hidden=true\n");
    expect(await item.isEnabled()).toBe(false);
    await item.setEnabled(false);
    expect(() => readFileSync(join(home, path))).toThrow("ENOENT");
  });

  it.each([
    ['"c:\\program files\\NODE.exe" "C:\\App\\entry.js" --quiet', true],
    ['"C:\\Program Files\\node.exe" "C:\\Old\\entry.js"', false],
    ["C:\\Program Files\\node.exe C:\\App\\entry.js", false],
    ['"C:\\Program Files\\node.exe"', false],
  ])("reads the Run value %s as %s", async (data, isEnabled) => {
    const tools = recordingTools();
    tools.install("reg", "cat value");
    writeFileSync(join(tools.home, "value"), `\r\nHKEY_CURRENT_USER\\Run\r\n    Example    REG_SZ    ${data}\r\n\r\n`);
    expect(await system.loginItem(WINDOWS_COMMAND, "win32").isEnabled()).toBe(isEnabled);
  });

  it("reads the Run value of a program below a Chinese home folder", async () => {
    const tools = recordingTools();
    const command = ["C:\\Program Files\\node.exe", "C:\\Users\\张伟\\entry.js"];
    tools.install("powershell.exe", "cat value");
    writeFileSync(join(tools.home, "value"), `${command.map((word) => `"${word}"`).join(" ")}\r\n`);
    const item = system.loginItem(command, "win32");
    expect(await item.isEnabled()).toBe(true);
    writeFileSync(join(tools.home, "value"), '"C:\\Program Files\\node.exe" "C:\\Users\\王伟\\entry.js"');
    expect(await item.isEnabled()).toBe(false);
  });

  it("fails when the Run value can't be written, but not when there is none to delete", async () => {
    const tools = recordingTools();
    tools.install("reg", "echo denied >&2; exit 1");
    const item = system.loginItem(WINDOWS_COMMAND, "win32");
    await expect(item.setEnabled(true)).rejects.toThrow("denied");
    await item.setEnabled(false);
    expect(tools.calls("reg")).toEqual([
      `add|${RUN_VALUE}|/t|REG_SZ|/d|"C:\\Program Files\\node.exe" "C:\\App\\entry.js"|/f`,
      `delete|${RUN_VALUE}|/f`,
    ]);
  });
});
