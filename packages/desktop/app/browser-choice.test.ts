import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { DesktopApp, findBrowser } from "../index.ts";

const POLICIES = "/etc/chromium";
/** The test's policies are only visible to a process with its own mount namespace. */
const canHavePolicies =
  existsSync(POLICIES) && spawnSync("unshare", ["-m", "mount", "--bind", tmpdir(), POLICIES]).status === 0;

vi.setConfig({ testTimeout: 240_000 });

/** Browsers by their names in the search path, each with the policies of its company. */
function computerWith(browsers: Record<string, object>) {
  const folder = mkdtempSync(join(tmpdir(), "desktop-policies-"));
  const chromium = findBrowser();
  for (const [name, policy] of Object.entries(browsers)) {
    const managed = join(folder, `${name}-rules/policies/managed`);
    mkdirSync(managed, { recursive: true });
    writeFileSync(join(managed, "rules.json"), JSON.stringify(policy));
    const run = `mount --bind '${folder}/${name}-rules' ${POLICIES} && exec '${chromium}' "$@"`;
    writeFileSync(join(folder, name), `#!/bin/sh\nexec unshare -m sh -c '${run.replaceAll("'", `'"'"'`)}' sh "$@"\n`, {
      mode: 0o755,
    });
  }
  mkdirSync(join(folder, "data"));
  writeFileSync(join(folder, "data/page.html"), "<!doctype html><body>shown");
  vi.stubEnv("QUORVEL_BROWSER", "");
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
  const start = async () => {
    const app = new DesktopApp({ name: "test", userDataFolder: join(folder, "data"), endProcess: () => {} });
    await app.start({ headless: true });
    return app;
  };
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true, force: true, maxRetries: 20 });
  });
  const profiles = () => readdirSync(join(folder, "data")).filter((name) => name.startsWith("browser"));
  return { start, profiles };
}

const NO_TOOLS = { DeveloperToolsAvailability: 2 };
const NO_DEBUGGING = { RemoteDebuggingAllowed: false };
const ONLY_SOME_SITES = { URLBlocklist: ["*"], URLAllowlist: ["intranet.example"] };

test.skipIf(!canHavePolicies).each([
  ["to control pages", NO_TOOLS],
  ["to control the browser", NO_DEBUGGING],
  ["all but some sites", ONLY_SOME_SITES],
  ["scripts on all but some sites", { DefaultJavaScriptSetting: 2, JavaScriptAllowedForUrls: ["intranet.example"] }],
  ["cookies on all but some sites", { DefaultCookiesSetting: 2, CookiesAllowedForUrls: ["intranet.example"] }],
])("if a company forbids %s, the next browser is used, and from then on immediately", async (_, rule) => {
  const { start, profiles } = computerWith({ chromium: rule, "google-chrome": {} });
  for (const expected of [["browser", "browser-chrome"], ["browser-chrome"]]) {
    const app = await start();
    const { page } = await app.createWindow({ firstPartyWith: "https://127.0.0.1" });
    await page.loadFile(join(app.paths.userData, "page.html"));
    expect(await page.evaluate("document.body.textContent")).toBe("shown");
    await app.exit();
    expect(profiles()).toEqual(expect.arrayContaining(expected));
    await rm(join(app.paths.userData, "browser"), { recursive: true, force: true, maxRetries: 20 });
  }
  expect(profiles()).toEqual(["browser-chrome"]);
});

test.skipIf(!canHavePolicies)("a policy that only allows some sites is recognised", async () => {
  const { start } = computerWith({ chromium: ONLY_SOME_SITES, "google-chrome": NO_TOOLS, msedge: NO_DEBUGGING });
  const app = await start();
  await expect(app.createWindow()).rejects.toMatchObject({ code: "DESKTOP_ADDRESS_BLOCKED" });
  await app.exit();
});

test.skipIf(!canHavePolicies)(
  "a start that no browser allows says so within seconds, and leaves no window",
  async () => {
    const { start, profiles } = computerWith({ chromium: NO_TOOLS, "google-chrome": NO_TOOLS, msedge: NO_DEBUGGING });
    const began = Date.now();
    const app = await start();
    await expect(app.createWindow()).rejects.toMatchObject({ code: "DESKTOP_BROWSER_FORBIDDEN" });
    expect(Date.now() - began).toBeLessThan(60_000);
    await app.exit();
    expect(profiles()).toEqual(["browser"]);
  },
);
