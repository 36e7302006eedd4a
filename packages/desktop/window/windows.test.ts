import { describe, expect, it } from "vitest";
import type { DesktopPage, DesktopView, KeyInput, MouseInput, PopupWindow } from "../index.ts";
import { eventually, next, openBridge, useDesktop } from "../testing/test-desktop.ts";
import { serve } from "../testing/test-server.ts";

const { app, file, open, blank, colourAt } = useDesktop();
const coloured = (colour: string) => file(`pages/${colour}.html`, `<html style="background: ${colour}">`);

describe("a window", () => {
  it("can have five views with bridges, and a crashed one is restored without an effect on the others", async () => {
    app.messages.handle("who", (sender) => sender.page.id);
    const { window, user } = await open();
    const pages = [0, 1, 2, 3, 4].map((index) => {
      const bounds = { x: index * 100, y: 0, width: 100, height: 100 };
      const options = { bounds, visible: true, session: app.session("editors") };
      return window.createView({ ...options, bridge: openBridge(["who"], [`view-${index}`]) }).page;
    });
    await Promise.all(pages.map((page) => page.loadFile(blank)));
    const introduce =
      'Promise.all([bridge.invoke("who"), bridge.startArguments[0], globalThis.visits = (globalThis.visits ?? 0) + 1])';
    const introductions = () => Promise.all(pages.map((page) => page.evaluate(introduce)));
    expect(await introductions()).toEqual(pages.map((page, index) => [page.id, `view-${index}`, 1]));

    const victim = pages[2]!;
    const [gone] = await Promise.all([next(victim, "renderer-gone"), user.crash(victim)]);
    expect(gone).toMatchObject({ reason: "crashed" });
    expect(pages.map((page) => page.isCrashed)).toEqual([false, false, true, false, false]);
    await expect(victim.evaluate("1")).rejects.toMatchObject({ code: "DESKTOP_PAGE_UNAVAILABLE" });
    await victim.reload();
    expect(await introductions()).toEqual(
      pages.map((page, index) => [page.id, `view-${index}`, page === victim ? 1 : 2]),
    );
  });

  it("isn't returned to the program if people close it before it is complete", async () => {
    const closed = next(app, "all-windows-closed");
    const closing = next(app, "page-created").then((page) => (page as DesktopPage).close());
    const bounds = { width: 900, height: 700 };
    await expect(app.createWindow({ bounds })).rejects.toMatchObject({ code: "DESKTOP_DESTROYED" });
    await Promise.all([closing, closed]);
  });

  it("reports a page that crashes while its document arrives, and loads it again", async () => {
    const { window, user } = await open();
    const load = () => window.page.loadFile(blank).catch(String);
    await Promise.all([next(window.page, "renderer-gone"), user.killOnArrival(window.page, load)]);
    await window.page.loadFile(blank);
    expect(await window.page.evaluate("document.body.textContent")).toBe("blank");
  });

  it("reports a page that crashes right after the program has got its document", async () => {
    const { window, user } = await open();
    window.page.once("navigated", () => user.takeTarget(window.page));
    const load = window.page.loadFile(blank).catch(String);
    await Promise.all([next(window.page, "renderer-gone"), load]);
    await window.page.loadFile(blank);
    expect(await window.page.evaluate("document.body.textContent")).toBe("blank");
  });

  it("can have a floating window, also while it is hidden, which remains after its page has closed, and can be opened again", async () => {
    app.messages.handle("greet", (_, name) => `Hello ${name}`);
    const { window } = await open();
    await window.page.loadFile(blank);
    await window.hide();
    const bounds = { x: 300, y: 200, width: 320, height: 240 };
    const float = await window.createFloatingWindow({ bounds, bridge: openBridge(["greet"]) });
    await float.page.loadFile(coloured("lime"));
    expect(await float.page.evaluate('bridge.invoke("greet", "pet")')).toBe("Hello pet");
    expect(float.bounds).toEqual(bounds);
    await eventually(async () =>
      expect(await colourAt(float.page, await float.page.capture(), 100, 100)).toBe("0,255,0"),
    );

    await window.page.reload();
    await float.setBounds({ ...bounds, x: 100, height: 300 });
    expect(float.bounds).toEqual({ ...bounds, x: 100, height: 300 });
    float.close();
    const another = await window.createFloatingWindow({ bounds });
    await another.page.loadFile(blank);
    await Promise.all([next(another, "closed"), window.destroy()]);
  });

  it("places, stacks, hides, zooms, captures and closes its views", async () => {
    const { window } = await open();
    const red = window.createView({
      bounds: { x: 10, y: 10, width: 200, height: 100 },
      visible: true,
      bridge: openBridge([]),
    });
    const blue = window.createView({ bounds: { x: 110, y: 10, width: 200, height: 100 }, visible: true });
    await Promise.all([
      window.page.loadFile(coloured("lime")),
      red.page.loadFile(coloured("red")),
      blue.page.loadFile(coloured("blue")),
    ]);
    const overlapShows = (colour: string) =>
      eventually(async () => expect(await colourAt(window.page, await window.page.capture(), 150, 50)).toBe(colour));

    await overlapShows("0,0,255");
    red.raise();
    await overlapShows("255,0,0");
    const picture = Buffer.from(await red.page.capture());
    expect([picture.readUInt32BE(16), picture.readUInt32BE(20)]).toEqual([200, 100]);
    red.page.setZoomFactor(2);
    await eventually(async () => expect(await red.page.evaluate("[innerWidth, devicePixelRatio]")).toEqual([100, 2]));

    await red.page.evaluate("void (globalThis.told = new Promise(bridge.onVisibilityChange))");
    red.setVisible(false);
    expect(await red.page.evaluate("told")).toBe(false);
    await overlapShows("0,0,255");
    await Promise.all([next(blue.page, "destroyed"), blue.close()]);
    await overlapShows("0,255,0");
    expect(app.pageById(blue.page.id)).toBeUndefined();
  });

  it("shows its own page in the holes of a view, where it can be clicked", async () => {
    const { window, user } = await open();
    const view = window.createView({ bounds: { x: 100, y: 100, width: 400, height: 300 }, visible: true });
    await Promise.all([window.page.loadFile(coloured("lime")), view.page.loadFile(coloured("blue"))]);
    const colours = async (...points: [number, number][]) => {
      const picture = await window.page.capture();
      return Promise.all(points.map(([x, y]) => colourAt(window.page, picture, x, y)));
    };
    view.setCutouts([
      { x: 150, y: 150, width: 100, height: 100, radius: 20, shadow: "0 0 0 10px red" },
      { x: 200, y: 200, width: 100, height: 100 },
      { x: 400, y: 150, width: 200, height: 50, radius: 20 },
    ]);
    // Two overlapping holes form a single one, and a hole can extend beyond the view.
    const points: [number, number][] = [
      [160, 200],
      [225, 225],
      [280, 280],
      [450, 175],
      [402, 152],
      [145, 200],
      [350, 350],
    ];
    const [beneath, above, shadow] = ["0,255,0", "0,0,255", "255,0,0"];
    await eventually(async () =>
      expect(await colours(...points)).toEqual([beneath, beneath, beneath, beneath, above, shadow, above]),
    );
    // The pages tell of their focus themselves, and not in the order of the clicks' answers.
    const focused = (...expected: boolean[]) =>
      eventually(() => expect([window.page.isFocused, view.page.isFocused]).toEqual(expected));
    await user.clickOnceDrawn(window.page, 225, 225);
    await focused(true, false);
    await user.clickOnceDrawn(view.page, 350, 350);
    await focused(false, true);

    view.setBounds({ x: 0, y: 0, width: 500, height: 400 });
    await eventually(async () => expect(await colours([20, 20], [225, 225])).toEqual([above, beneath]));

    view.setCutouts([{ x: 150, y: 150, width: 100, height: 100, veil: "rgb(255 0 0 / 100%)" }]);
    await eventually(async () => expect(await colours([20, 20], [225, 225])).toEqual([shadow, beneath]));
    await user.clickOnceDrawn(window.page, 20, 20);
    await focused(true, false);
    view.setCutouts([]);
    await eventually(async () => expect(await colours([225, 225])).toEqual([above]));
  });

  it("keeps the keyboard focus when other views are closed, and takes it from a view that is closed", async () => {
    const { window, user } = await open();
    const field = file("pages/field.html", "<input oninput='seen = value'><script>var seen = ''</script>");
    await window.page.loadFile(field);
    const goings: ((view: DesktopView) => unknown)[] = [
      (view) => view.setVisible(false),
      (view) => view.setCutouts([{ x: 0, y: 0, width: 10, height: 10, veil: "red" }]),
      (view) => view.close(),
    ];
    for (const [index, go] of goings.entries()) {
      const [had, has] = [0, 1].map((row) =>
        window.createView({ bounds: { x: 250 * index, y: 100 + 200 * row, width: 200, height: 100 }, visible: true }),
      );
      if (!had || !has) throw new Error("Not made");
      await Promise.all([had.page.loadFile(field), has.page.loadFile(field)]);
      had.page.focus();
      await eventually(() => expect(had.page.isFocused).toBe(true));
      expect(had.page.isInUse).toBe(false);
      await user.clickOnceDrawn(has.page, 250 * index + 20, 320);
      await eventually(() => expect([had.page.isInUse, has.page.isInUse]).toEqual([false, true]));
      await go(had);
      await user.inShell("new Promise(requestAnimationFrame)");
      await user.type("a");
      await eventually(async () => expect(await has.page.evaluate("seen")).toBe("a"));

      await go(has);
      await eventually(() => expect(window.page.isFocused).toBe(true));
    }
  });

  it("stays open if the program refuses to close it, and a link isn't treated as a close", async () => {
    const { window, user } = await open();
    await window.page.loadFile(blank);
    let refusals = 0;
    const stopRefusing = window.on("close", (event) => {
      refusals += 1;
      event.preventDefault();
    });
    const followLink = window.page.evaluate('void open("https://elsewhere.example/", "_top")', { userGesture: true });
    await Promise.all([user.questionAnswered(), followLink]);
    await user.inShell("0");
    expect(refusals).toBe(0);
    for (const expected of [1, 2]) {
      await Promise.all([user.questionAnswered(), user.pressClose()]);
      await eventually(() => expect(refusals).toBe(expected));
      expect(await user.inShell("document.visibilityState")).toBe("visible");
    }
    expect(await window.page.evaluate("document.body.textContent")).toBe("blank");

    stopRefusing();
    await Promise.all([next(app, "all-windows-closed"), user.pressClose()]);
    expect([window.isDestroyed, window.page.isDestroyed]).toEqual([true, true]);
  });

  it("keeps its bounds, minimum size, state and title, and reports unsupported properties", async () => {
    const minimumSize = { width: 600, height: 400 };
    const { window, user } = await open({ title: "<first>", minimumSize, traits: ["frameless"] });
    expect(window.unmet).toMatchObject([{ ok: false, facility: "frameless" }]);
    expect(await user.inShell("document.title")).toBe("<first>");
    await window.page.loadFile(file("pages/titled.html", "<title>second</title>"));
    await eventually(async () => expect(await user.inShell("document.title")).toBe("second"));

    await window.setBounds({ x: 30, y: 40, width: 100, height: 500 });
    await eventually(() => expect(window.bounds).toEqual({ x: 30, y: 40, width: 600, height: 500 }));
    await window.setState("maximized");
    expect([window.state, window.normalBounds.width]).toEqual(["maximized", 600]);
    await window.hide();
    expect([window.state, window.isVisible]).toEqual(["minimized", false]);
    await window.show();
    expect([window.state, window.isVisible]).toEqual(["maximized", true]);
    await window.setState("fullscreen");
    expect(window.state).toBe("fullscreen");
  });
});

describe("a page", () => {
  it("reports its loads and console messages, and doesn't navigate if the program prevents it", async () => {
    const origin = await serve((request, response) => {
      if (request.url === "/redirect") response.writeHead(302, { Location: "/forbidden" }).end();
      else if (request.url === "/broken?secret") request.socket.destroy();
      else
        response
          .setHeader("Content-Type", "text/html")
          .end('<link rel=icon href="data:,"><script>console.warn("at", 1)</script>');
    });
    const { page } = (await open()).window;
    const events: string[] = [];
    for (const name of ["load-started", "navigated", "dom-ready", "load-finished", "load-stopped"] as const) {
      page.on(name, () => events.push(name));
    }
    const asked: unknown[] = [];
    page.on("will-navigate", ({ url, isRedirect, isReload, preventDefault }) => {
      asked.push([url.replace(origin, ""), isRedirect, isReload]);
      if (!/redirect|broken/.test(url)) preventDefault();
    });
    const [printed] = await Promise.all([next(page, "console"), page.load(origin)]);
    expect(printed).toEqual({ level: "warning", message: "at 1" });
    expect(events).toEqual(["load-started", "navigated", "dom-ready", "load-finished", "load-stopped"]);

    for (const [script, count] of [
      ['location.href = "/redirect"', 2],
      ["location.reload()", 3],
      ['location.href = "some-program://login?code=1"', 4],
    ] as const) {
      await page.evaluate(`globalThis.stayed = true; ${script}`);
      await eventually(() => expect([asked.length, page.isLoading]).toEqual([count, false]));
    }
    expect(asked).toEqual([
      ["/redirect", false, false],
      ["/forbidden", true, false],
      ["/", false, true],
      ["some-program://login?code=1", false, false],
    ]);
    expect([page.url, await page.evaluate("stayed")]).toEqual([`${origin}/`, true]);

    await expect(page.load(`${origin}/broken?secret`)).rejects.toMatchObject({
      errorNumber: -324,
      message: `ERR_EMPTY_RESPONSE (-324) loading '${origin}/broken'`,
    });
    const replaced = page.load(`${origin}/first`);
    await page.load(`${origin}/second#part`);
    await expect(replaced).rejects.toMatchObject({ code: "ERR_ABORTED" });
    await page.evaluate("globalThis.stayed = true");
    await page.reload();
    expect([page.url, await page.evaluate("typeof stayed")]).toEqual([`${origin}/second#part`, "undefined"]);
  });

  it("reports input, and doesn't get keys that the program intercepts", async () => {
    const { window, user } = await open();
    const { page } = window.createView({ bounds: { x: 100, y: 100, width: 300, height: 200 }, visible: true });
    const script =
      "var seen = []; onkeydown = (event) => void seen.push(event.key); onclick = () => seen.push('click')";
    await page.loadFile(file("pages/input.html", `<input value="text"><script>${script}</script>`));
    const inputs: (KeyInput | MouseInput)[] = [];
    page.on("input", (input) => inputs.push(input));
    // Clicks find a view only once it has been drawn.
    await eventually(async () => {
      await user.click(150, 200);
      expect(inputs).toContainEqual({ type: "mouseDown", x: 50, y: 100, intercepted: false });
      expect(page.isFocused).toBe(true);
    });

    page.interceptKeys([{ key: "S", control: true }]);
    await page.evaluate("seen.length = 0");
    await user.press("s", { control: true });
    await user.press("s");
    await Promise.all([next(page, "context-menu"), user.click(150, 200, "right")]);
    page.setInputBlocked(true);
    await page.evaluate("0");
    await user.press("b");
    await user.click(150, 200);
    expect(await page.evaluate("seen")).toEqual(["s"]);
    const keys = inputs.flatMap((input) => (input.type === "keyDown" ? [[input.key, input.intercepted]] : []));
    expect(keys.join(" ")).toBe("s,true s,false b,true");

    page.setInputBlocked(false);
    await app.system.clipboard.writeText("pasted");
    await page.evaluate('document.querySelector("input").select()');
    expect(await page.edit("paste")).toBe(true);
    await eventually(async () => expect(await page.evaluate('document.querySelector("input").value')).toBe("pasted"));
    expect(await page.evaluate("seen")).toEqual(["s"]);
  });

  it("opens only the windows that the program allows, and those without a bridge", async () => {
    const requested: unknown[] = [];
    const origin = await serve((request, response) => {
      requested.push(request.url);
      response.setHeader("Content-Type", "text/html").end("<title>opened</title>");
    });
    const { page } = (await open({ bridge: openBridge([]) })).window;
    await page.load(origin);
    page.setWindowOpenHandler(({ url, isPopup }) => url === "about:blank" && isPopup);
    await page.evaluate('void (globalThis.refused = open("/refused"))');
    await eventually(async () => expect(await page.evaluate("refused.closed")).toBe(true));

    const opened = next(app, "popup-opened");
    await page.evaluate('globalThis.popup = open("about:blank", "", "popup"); popup.location.href = "/allowed"');
    const popup = (await opened) as PopupWindow;
    await eventually(() => expect(popup.page.title).toBe("opened"));
    expect(await popup.page.evaluate("typeof bridge")).toBe("undefined");
    await Promise.all([next(popup.page, "destroyed"), page.evaluate("popup.close()")]);
    expect(requested).not.toContain("/refused");
  });

  it("is reported when it hangs, and can be loaded again", async () => {
    const { page } = (await open({ unresponsiveAfterMs: 600 })).window;
    await page.loadFile(blank);
    await Promise.all([next(page, "unresponsive"), page.evaluate("setTimeout(() => { for (;;); })")]);
    await page.reload();
    expect(await page.evaluate("document.body.textContent")).toBe("blank");
  });
});
