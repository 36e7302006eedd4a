import { createHash, randomBytes } from "node:crypto";
import type { ServerResponse } from "node:http";
import { describe, expect, it, onTestFinished } from "vitest";
import type { BridgePort } from "../index.ts";
import { eventually, next, openBridge, useDesktop } from "../testing/test-desktop.ts";
import { serve } from "../testing/test-server.ts";

const { app, file, open, blank } = useDesktop();
app.messages.handle("echo", (_sender, value) => value);

describe("a bridge", () => {
  it("is ready before the page's first script, separate from it, and the main process knows the caller", async () => {
    const source = `const listeners = new Set();
      desktopBridge.expose("api", {
        mode: desktopBridge.startArguments[0],
        who: () => desktopBridge.invoke("who"),
        add: (listener) => (listeners.add(listener), () => listeners.delete(listener)),
        fire: (value) => [...listeners].map((listener) => listener(value)),
        refuse() { throw Object.assign(new Error("no"), { code: "NO" }); },
      });`;
    const script = { path: file("bridge.js", source) };
    const { window } = await open({ bridge: { script, channels: ["who"], startArguments: ["--mode=a"] } });
    const { page } = window;
    onTestFinished(app.messages.handle("who", (sender) => [sender.page.id, sender.frameId, sender.url]));
    await page.loadFile(file("pages/early.html", "<script>var early = api.mode</script>"), { query: { a: "1" } });

    expect(page.url).toMatch(/^file:.*early\.html\?a=1$/);
    expect(await page.evaluate("api.who()")).toEqual([page.id, page.frameId, page.url]);
    expect(await page.evaluate("[early, Object.isFrozen(api), typeof desktopBridge, typeof desktopTransmit]")).toEqual([
      "--mode=a",
      true,
      "undefined",
      "undefined",
    ]);
    const twice = "const double = (n) => n * 2; api.add(double); const remove = api.add(double);";
    expect(await page.evaluate(`${twice} [api.fire(4), remove(), api.fire(4)]`)).toEqual([[8], true, []]);
    expect(await page.evaluate("try { api.refuse() } catch (e) { [e instanceof Error, e.code] }")).toEqual([
      true,
      "NO",
    ]);
    expect(await page.evaluate("try { api.fire(document.body) } catch (e) { e.name }")).toBe("TypeError");
  });

  it("that runs together with the page's modules is available for them, and only runs once", async () => {
    const source =
      'desktopBridge.expose("api", { at: document.readyState, runs: (globalThis.runs = (globalThis.runs ?? 0) + 1) })';
    const { page } = (await open({ bridge: { script: { source }, channels: [], besideModules: true } })).window;
    const modules = '<script type="module">globalThis.found = { ...api }</script>';
    await page.loadFile(file("modules.html", `<script>globalThis.early = typeof api</script>${modules}`));
    expect(await page.evaluate("[early, found]")).toEqual(["undefined", { at: "interactive", runs: 1 }]);
  });

  it("carries requests, failures, messages, events and ports, on its own channels only", async () => {
    const { page } = (await open({ bridge: openBridge(["echo", "fail", "note", "stream", "unserved"]) })).window;
    const heard: unknown[] = [];
    const ports: BridgePort[] = [];
    app.messages.handle("fail", () => Promise.reject(Object.assign(new Error("busy"), { code: "BUSY" })));
    app.messages.handle("secret", () => heard.push("secret"));
    app.messages.on("secret", () => heard.push("secret"));
    app.messages.on("note", (_sender, ...args) => heard.push(args));
    app.messages.handlePorts("stream", (_sender, port, opening) => {
      ports.push(port);
      port.onMessage((message) => port.postMessage([opening, message]));
    });
    await page.loadFile(blank);

    const codes = '["fail", "secret", "unserved"].map((name) => bridge.invoke(name).catch((error) => error.code))';
    expect(await page.evaluate(`Promise.all(${codes})`)).toEqual([
      "BUSY",
      "DESKTOP_CHANNEL_REFUSED",
      "DESKTOP_NO_HANDLER",
    ]);
    await page.evaluate('bridge.send("secret"); void bridge.on("news", (...args) => bridge.send("note", ...args))');
    const values = [undefined, Number.NaN, 5n, new Date(9), new Map([[1, new Set("a")]]), new Int16Array([-1, 2])];
    page.send("news", ...values, { "\0": ["BigInt", "1"], text: "文\n\ud800" });
    await eventually(() => expect(heard).toEqual([[...values, { "\0": ["BigInt", "1"], text: "文\n\ud800" }]]));

    const talk = 'const port = bridge.openPort("stream", "hello"); port.postMessage(1); new Promise(port.onMessage)';
    expect(await page.evaluate(talk)).toEqual(["hello", 1]);
    await page.evaluate('new Promise(bridge.openPort("secret").onClose)');
    const closed = new Promise<void>((resolve) => ports[0]!.onClose(resolve));
    await page.reload();
    await closed;
  });

  it("transfers 16 MB in both directions unchanged, and in order with later messages", async () => {
    const { page } = (await open({ bridge: openBridge(["back"]) })).window;
    await page.loadFile(blank);
    await page.evaluate('void bridge.on("there", (value) => bridge.send("back", value))');
    const digest = (value: unknown) =>
      createHash("sha256")
        .update(value as Uint8Array)
        .digest("hex");
    const sent = [randomBytes(16 * 2 ** 20), "small", "文".repeat(2 ** 20 + 1), randomBytes(70_000)];
    const received: string[] = [];
    app.messages.on("back", (_sender, value) => received.push(digest(value)));
    for (const value of sent) page.send("there", value);
    await eventually(() => expect(received).toHaveLength(sent.length));
    expect(received).toEqual(sent.map(digest));
  });

  it("isn't available for pages in frames and for other sites", async () => {
    const html = (body: string) => (_request: unknown, response: ServerResponse) =>
      response.setHeader("Content-Type", "text/html").end(body);
    const foreign = await serve(html("<title>foreign</title>"));
    const home = await serve(
      html("<script>if (parent === top) document.write('<iframe src=/inner></iframe>')</script>"),
    );
    const { page } = (await open({ bridge: openBridge(["echo"]) })).window;
    await page.load(home);
    expect(await page.evaluate("[typeof bridge, frames[0].location.pathname, typeof frames[0].bridge]")).toEqual([
      "object",
      "/inner",
      "undefined",
    ]);

    await Promise.all([next(page, "load-finished"), page.evaluate(`location.href = "${foreign}"`)]);
    expect([page.url, await page.evaluate("typeof bridge")]).toEqual([`${foreign}/`, "undefined"]);
    await page.reload();
    expect(await page.evaluate("typeof bridge")).toBe("undefined");
    await page.goBack();
    expect(await page.evaluate('bridge.invoke("echo", 1)')).toBe(1);

    await page.loadFile(blank);
    expect(await page.evaluate('bridge.invoke("echo", 2)')).toBe(2);
    await Promise.all([next(page, "load-finished"), page.evaluate(`location.href = "${home}"`)]);
    expect(await page.evaluate("typeof bridge")).toBe("undefined");
  });

  it.each(['throw new Error("broken")', "let let broken"])("reports a script that fails: %s", async (source) => {
    const { page } = (await open({ bridge: { script: { source }, channels: [] } })).window;
    const [failure] = await Promise.all([next(page, "bridge-failed"), page.loadFile(blank)]);
    expect(failure).toEqual({ error: expect.stringMatching(/broken|let/) });
  });

  it("knows the path of a dropped file", async () => {
    const { window, user } = await open({ bridge: openBridge([]) });
    const script = `ondragover = (event) => event.preventDefault();
      ondrop = async (event) => { event.preventDefault(); document.title = await bridge.pathForFile(event.dataTransfer.files[0]); }`;
    await window.page.loadFile(file("pages/drop.html", `<script>${script}</script>`));
    await eventually(async () => {
      await user.drop(blank, 50, 50);
      expect(window.page.title).toBe(blank);
    });
    expect(await window.page.evaluate('bridge.pathForFile(new File([], "made"))')).toBe("");
  });
});
