import { DesktopApp } from "@quorvel/desktop";
import { expect, test } from "vitest";
import { scratchFolder } from "../../../pptx-runtime/testing/scratch.ts";
import { FontScale, Preferences } from "../../base/index.ts";
import { LateSlidesHost } from "./index.ts";

function lateHost(folder: string, changes: object = {}) {
  const app = new DesktopApp({ name: "test", userDataFolder: folder });
  const installation = { version: "1.0.0", buildFolder: folder };
  const fontScale = new FontScale(app, new Preferences(folder));
  return new LateSlidesHost({ app, installation, fontScale, devRendererUrl: "http://127.0.0.1:1/", ...changes });
}

test("an agent gets an error if the engine can't start", async () => {
  const host = lateHost(scratchFolder(), { app: {} });
  const { url } = await host.startLiveMcp({ processToken: "t".repeat(32), port: 0 });
  const answer = await fetch(url, { method: "POST", body: "{}" });
  expect([answer.status, await answer.text()]).toEqual([503, expect.stringContaining("could not start")]);
});

test("an early request of an agent is answered when the engine has started, and the host can still be closed", async () => {
  const host = lateHost(scratchFolder());
  const processToken = "t".repeat(32);
  const { url } = await host.startLiveMcp({ processToken, port: 0, resolveSurfaceAccessToken: () => undefined });
  expect(await host.getRecentFiles()).toEqual([]);

  const unused = await host.beginLifecycle("quit");
  expect(unused.status).toBe("ready");
  await host.cancelLifecycle(unused.handle);
  // None of these calls has loaded the engine.
  const editor = { handle: "none", generation: 1 };
  expect(() => host.getHostedPage(editor)).toThrow("No presentation has been opened yet");

  const answer = await fetch(url, { method: "POST", body: "{}" });
  expect([answer.status, await answer.json()]).toMatchObject([401, { error: { code: "CAPABILITY_INVALID" } }]);
  expect(() => host.getHostedPage(editor)).toThrow("Unknown hosted editor");

  const lifecycle = await host.beginLifecycle("quit");
  if (lifecycle.status !== "ready") throw new Error(`The host is ${lifecycle.status}`);
  await host.commitLifecycle(lifecycle.permit);
  await expect(fetch(url)).rejects.toThrow();
});
