import { mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { Observable } from "../base/events.ts";
import type { PageEvents } from "../page/page-events.ts";
import { OffscreenBrowser } from "./offscreen-browser.ts";

class StandInPage extends Observable<PageEvents> {
  close(): void {
    this.events.emit("destroyed");
  }
}

it("a browser that no longer draws is closed, and the next page gets a new one", async () => {
  const folder = mkdtempSync(join(tmpdir(), "offscreen-"));
  const offscreen = new OffscreenBrowser(folder, {}, 50);
  onTestFinished(async () => {
    await offscreen.close();
    await rm(folder, { recursive: true, force: true, maxRetries: 20 });
  });
  const first = await offscreen.get();
  const hasEnded = new Promise<void>((resolve) => first.channel.on("closed", () => resolve()));
  const [one, other] = [new StandInPage(), new StandInPage()];
  offscreen.serve(one);
  offscreen.serve(other);
  one.close();
  expect(await offscreen.get()).toBe(first);
  other.close();
  await hasEnded;
  const second = await offscreen.get();
  expect(second).not.toBe(first);
  expect((await second.channel.send("Target.getTargets", {})).targetInfos).toBeInstanceOf(Array);
  expect(await offscreen.get()).toBe(second);
});
