import { mkdirSync, readFileSync, renameSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, it, vi } from "vitest";
import { recordingTools } from "../../packages/desktop/testing/recording-tools.ts";
import { openInBrowser, openIncognito } from "./outside-browser.ts";

const LOGIN = "https://example.com/login?code=secret&x=$(y)";

function machine(system: NodeJS.Platform, openerWorks = true) {
  const tools = recordingTools();
  vi.stubEnv("PATH", tools.bin);
  vi.stubEnv("QUORVEL_LOG_DIR", tools.home);
  const opened: string[] = [];
  async function openExternal(url: string) {
    opened.push(url);
    return openerWorks ? ({ ok: true } as const) : ({ ok: false, message: "No browser" } as const);
  }
  const log = () => readFileSync(join(tools.home, "desktop-launcher.log"), "utf8");
  return { tools, opened, log, surroundings: { app: { system: { openExternal } }, installation: { system } } };
}

describe.skipIf(process.platform === "win32")("links that leave the program", () => {
  it("open privately in the first browser that is installed, and only if they are web addresses", async () => {
    const { tools, opened, log, surroundings } = machine("linux");
    await openIncognito(surroundings, LOGIN);
    expect(opened).toEqual([LOGIN]);

    tools.install("microsoft-edge");
    await openIncognito(surroundings, "--gpu-launcher=evil");
    await openIncognito(surroundings, LOGIN);
    await expect.poll(() => tools.calls("microsoft-edge")).toEqual([`--inprivate|${LOGIN}`]);
    expect(opened).toEqual([LOGIN, "--gpu-launcher=evil"]);
    expect(log()).not.toContain("secret");
  });

  it("fall back to Edge on a Windows without a default browser", async () => {
    const { tools, log, surroundings } = machine("win32", false);
    await openInBrowser(surroundings, LOGIN);
    expect(log()).toContain("no browser available to open: https://example.com/login…");

    const folder = join(tools.home, "Microsoft/Edge/Application");
    mkdirSync(folder, { recursive: true });
    renameSync(tools.install("edge"), join(folder, "msedge.exe"));
    vi.stubEnv("PROGRAMFILES_X86", tools.home);
    await openInBrowser(surroundings, LOGIN);
    await expect.poll(() => tools.calls("edge")).toEqual([LOGIN]);
  });
});
