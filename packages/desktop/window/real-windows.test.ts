import { afterAll, describe, expect, it } from "vitest";
import { eventually, openBridge, useDesktop } from "../testing/test-desktop.ts";
import { hasVirtualDisplay, startVirtualDisplay } from "../testing/virtual-display.ts";

describe.runIf(hasVirtualDisplay)("on a display", () => {
  let stopDisplay = async (): Promise<unknown> => undefined;
  afterAll(() => stopDisplay());
  const { app, open, blank } = useDesktop(async () => {
    stopDisplay = await startVirtualDisplay();
    return { headless: false };
  });

  it("a window has no browser controls and refuses to close, and a PDF comes from a second browser", async () => {
    const { window, user } = await open({ bridge: openBridge([], ["here"]) });
    await window.page.loadFile(blank);
    expect(await user.inShell('matchMedia("(display-mode: standalone)").matches')).toBe(true);
    expect((await app.system.screen()).displayMatching(window.bounds)?.bounds).toMatchObject({
      width: 1600,
      height: 1000,
    });

    await eventually(() => expect(window.page.isFocused).toBe(true));

    let refused = false;
    window.on("close", (event) => {
      refused = true;
      event.preventDefault();
    });
    user.pressClose();
    await eventually(() => expect(refused).toBe(true));
    expect(await window.page.evaluate("bridge.startArguments")).toEqual(["here"]);

    const page = await app.createOffscreenPage();
    await page.loadFile(blank);
    expect(Buffer.from(await page.printToPdf()).toString("latin1", 0, 5)).toBe("%PDF-");
    expect(window.isDestroyed).toBe(false);
  });

  it("a window opens in the middle of the display, and no larger than fits", async () => {
    const { window } = await open({ bounds: { width: 4000, height: 600 } });
    await eventually(() => expect(window.bounds).toEqual({ x: 32, y: 200, width: 1536, height: 600 }));
  });
});
