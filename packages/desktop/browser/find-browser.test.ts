import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { openOnMac } from "../system/opener.ts";
import { recordingTools } from "../testing/recording-tools.ts";
import { findBrowser } from "./find-browser.ts";

function computerWith(...programs: string[]) {
  const root = mkdtempSync(join(tmpdir(), "desktop-browsers-"));
  onTestFinished(() => rmSync(root, { recursive: true, force: true }));
  for (const program of programs) {
    mkdirSync(dirname(join(root, program)), { recursive: true });
    writeFileSync(join(root, program), "", { mode: 0o755 });
  }
  return (path: string) => join(root, path);
}

test.each([
  ["of the machine", "Programs/Google/Chrome/Application/chrome.exe"],
  ["of the user", "Local/Google/Chrome/Application/chrome.exe"],
  ["of 64 bits, from a Node of 32", "Programs64/Google/Chrome/Application/chrome.exe"],
  ["that comes with Windows", "Programs86/Microsoft/Edge/Application/msedge.exe"],
])("on Windows, finds the browser %s", (_, program) => {
  const at = computerWith(program);
  const env = {
    PROGRAMFILES: at("Programs"),
    "PROGRAMFILES(X86)": at("Programs86"),
    PROGRAMW6432: at("Programs64"),
    LOCALAPPDATA: at("Local"),
  };
  expect(findBrowser(env, "win32")).toBe(at(program));
});

test("on Windows, the setting may name a program on the search path with or without its ending", () => {
  const at = computerWith("bin/msedge.exe");
  for (const QUORVEL_BROWSER of ["msedge", "msedge.exe"])
    expect(findBrowser({ QUORVEL_BROWSER, PATH: at("bin") }, "win32")).toBe(at("bin/msedge.exe"));
});

test("on macOS, finds the user's own application", () => {
  const at = computerWith("Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge");
  expect(findBrowser({ HOME: at("") }, "darwin")).toMatch(/Microsoft Edge$/);
});

test.skipIf(process.platform === "win32").each([
  ["com.google.chrome", "Microsoft Edge"],
  ["com.microsoft.edgemac", "Google Chrome"],
  ["com.apple.safari", "Google Chrome"],
])("on macOS, if links are opened in %s, it controls %s", (identifier, name) => {
  const programs = ["Google Chrome", "Microsoft Edge"].map(
    (other) => `Applications/${other}.app/Contents/MacOS/${other}`,
  );
  const at = computerWith(...programs);
  const handler = (scheme: string, id: string) => `{
        LSHandlerPreferredVersions =         {
            LSHandlerRoleAll = "-";
        };
        LSHandlerRoleAll = "${id}";
        LSHandlerURLScheme = ${scheme};
    }`;
  const handlers = [handler("mailto", "com.apple.mail"), handler("https", identifier)].join(",\n    ");
  recordingTools().install("defaults", `cat <<'END'\n(\n    ${handlers}\n)\nEND`);
  const path = findBrowser({ HOME: at("") }, "darwin")!;
  expect(path).toBe(at(`Applications/${name}.app/Contents/MacOS/${name}`));
  expect(openOnMac("https://example.com/", path)).toEqual(["open", "https://example.com/"]);
});

test.skipIf(process.platform === "win32")(
  "on macOS, if people use the controlled browser themselves, links are opened in their own instance",
  () => {
    recordingTools().install(
      "defaults",
      "echo '{ LSHandlerRoleAll = \"com.google.chrome\"; LSHandlerURLScheme = https; }'",
    );
    const chrome = "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome";
    const ownInstance = ["open", "-n", "-a", "/Applications/Google Chrome.app", "--args", "https://example.com/"];
    expect(openOnMac("https://example.com/", chrome)).toEqual(ownInstance);
    expect(openOnMac("mailto:a@example.com", chrome)).toEqual(["open", "mailto:a@example.com"]);
  },
);
