/** Tests pages that are malicious or have errors. */
import { once } from "node:events";
import type { RequestListener } from "node:http";
import { type AddressInfo, createServer } from "node:net";
import { describe, expect, it, onTestFinished } from "vitest";
import type { DesktopPage, PopupWindow } from "./index.ts";
import type { PageFrame } from "./page/page-frame.ts";
import { eventually, next, openBridge, useDesktop } from "./testing/test-desktop.ts";
import { serve } from "./testing/test-server.ts";

/** The start of the only addresses whose certificates are accepted. */
let vouchedFor = "";
const acceptsCertificate = (address: string) => address.startsWith(vouchedFor);
const { app, file, open, blank } = useDesktop(() => ({ acceptsCertificate, proxy: "direct" }));
const byUser = { userGesture: true };

/** Responds with the HTML from the query, or redirects. */
const echo: RequestListener = (request, response) => {
  const query = new URL(request.url!, "http://server").searchParams;
  const Location = query.get("to");
  response.writeHead(Location ? 302 : 200, Location ? { Location } : { "Content-Type": "text/html" });
  response.end(query.get("html") ?? "<body>page");
};
const showing = (origin: string, html: string) => `${origin}/?${new URLSearchParams({ html })}`;
const otherSite = (origin: string) => origin.replace("127.0.0.1", "localhost");
const goesTo = (page: DesktopPage, url: string) =>
  Promise.all([next(page, "load-finished"), page.evaluate(`location.href = "${url}"`)]);

describe("a page", () => {
  it("can't use a server whose certificate the program doesn't accept", async () => {
    const [ours, foreign] = [await serve(echo, "https"), await serve(echo, "https")];
    const { page } = (await open()).window;
    const outcomes = [];
    for (const origin of [ours, otherSite(ours), foreign, ours]) {
      vouchedFor = ours;
      await page.loadFile(blank);
      const fetched = await page.evaluate(`fetch("${origin}", { mode: "no-cors" }).then(() => true, () => false)`);
      outcomes.push([fetched, await page.load(`${origin}/#part`).catch((error) => error.code)]);
    }
    const [accepted, refused] = [
      [true, undefined],
      [false, "ERR_CERT_AUTHORITY_INVALID"],
    ];
    expect(outcomes).toEqual([accepted, refused, refused, accepted]);
  });

  it("only sends the cookies of a loopback port to this port, with any kind of request", async () => {
    const heard: (readonly [port?: string, cookies?: string])[] = [];
    const listener: RequestListener = ({ headers: { host = "", cookie } }, response) => {
      const [, port] = host.split(":");
      heard.push([port, cookie]);
      response.writeHead(200, { "Content-Type": "text/html", "Set-Cookie": `sid=${port}; SameSite=Strict; Secure` });
      response.end("<body>");
    };
    const ours = await serve(listener, "https");
    const others = [await serve(listener, "https"), await serve(listener)];
    vouchedFor = "";
    const { page } = (await open({ firstPartyWith: "https://127.0.0.1" })).window;
    await page.load(ours);
    for (const other of others) {
      const socket = other.replace("http", "ws");
      await page.evaluate(`Promise.all([
        fetch("${other}", { mode: "no-cors", credentials: "include" }),
        new Promise((tell) => { Object.assign(new Image(), { src: "${other}", onerror: tell }) }),
        new Promise((tell) => { new WebSocket("${socket}").onerror = tell }),
        new Promise((tell) => document.body.append(
          Object.assign(document.createElement("iframe"), { src: "${other}", onload: tell }))),
      ]).then(() => {})`);
      await page.load(other);
      await page.load(ours);
    }
    expect(heard).toContainEqual([new URL(ours).port, `sid=${new URL(ours).port}`]);
    for (const other of others)
      expect(heard.filter(([port]) => port === new URL(other).port).length).toBeGreaterThan(3);
    expect(heard.filter(([port, cookies]) => cookies && cookies !== `sid=${port}`)).toEqual([]);
  });

  it("in a frame without network access can't reach other programs by any way", async () => {
    const heard: string[] = [];
    const listening = async (name: string) => {
      const server = createServer((socket) => {
        heard.push(name);
        socket.destroy();
      }).listen(0, "127.0.0.1");
      onTestFinished(() => void server.close());
      await once(server, "listening");
      return `127.0.0.1:${(server.address() as AddressInfo).port}`;
    };
    const call = `try {
      const servers = [{ urls: "turn:${await listening("peer")}?transport=tcp", username: "secret", credential: "-" }];
      const peer = new RTCPeerConnection({ iceServers: servers });
      peer.createDataChannel("");
      peer.createOffer().then((offer) => peer.setLocalDescription(offer));
    } catch {}
    setTimeout(() => parent.postMessage("tried", "*"), 1000);`;
    const nested = `<script>${call}</script>`.replace("parent", "parent.parent").replaceAll('"', "&quot;");
    const frame = `<link rel="preconnect" href="http://${await listening("preconnect")}">
      <script>${call}</script><iframe srcdoc="${nested}"></iframe>`;
    const origin = await serve(({ url }, response) => {
      const policy = "sandbox allow-scripts; default-src 'unsafe-inline'";
      response.writeHead(200, {
        "Content-Type": "text/html",
        ...(url !== "/" && { "Content-Security-Policy": policy }),
      });
      response.end(url === "/" ? "<body>" : frame);
    });
    const { page } = (await open()).window;
    await page.load(origin);
    await page.evaluate(`new Promise((tell) => {
      let tried = 0;
      onmessage = () => ++tried === 2 && tell();
      document.body.innerHTML = '<iframe src="/frame"></iframe>';
    })`);
    expect(heard).toEqual([]);
  });

  it("cannot close its window, come onto the shell's origin, or find and steer another page", async () => {
    const origin = await serve(echo);
    const { window, user } = await open({ bridge: openBridge([]) });
    const view = window.createView().page;
    await Promise.all([window.page.load(origin), view.load(origin)]);
    await window.page.evaluate('name = "main"; history.pushState(null, "", "/route"); top.close()', byUser);
    expect(await view.evaluate('history.back(); [parent.length, typeof open("", "main")?.bridge]', byUser)).toEqual([
      0,
      "undefined",
    ]);
    await expect(view.load(await user.inShell<string>("origin"))).rejects.toMatchObject({ code: "ERR_UNSAFE_PORT" });
    expect([window.isDestroyed, await window.page.evaluate("location.pathname")]).toEqual([false, "/route"]);
  });

  it("of the web can neither use page files nor go to them", async () => {
    const origin = await serve(echo);
    const { page } = (await open({ bridge: openBridge([]) })).window;
    file("pages/own.js", "");
    await page.loadFile(blank);
    const own = String(await page.evaluate("location.href"));
    const loadsScript = `new Promise((tell) => document.head.append(Object.assign(document.createElement("script"),
      { src: "${new URL("own.js", own)}", onload: () => tell(true), onerror: () => tell(false) })))`;
    expect(await page.evaluate(loadsScript)).toBe(true);

    const src = showing(origin, `<script>${loadsScript}.then((loaded) => parent.postMessage(loaded, "*"))</script>`);
    const inFrame = `document.body.innerHTML = '<iframe src="${src}"></iframe>';
      new Promise((tell) => { onmessage = ({ data }) => tell(data); })`;
    expect(await page.evaluate(inFrame)).toBe(false);
    await Promise.all([next(page, "load-failed"), page.evaluate(`location.href = "${origin}/?to=${own}"`)]);

    await goesTo(page, origin);
    const asked: string[] = [];
    page.on("will-navigate", ({ url }) => asked.push(url));
    await page.evaluate(`location.href = "${own}?forged"`);
    expect(await page.evaluate(loadsScript)).toBe(false);
    await goesTo(page, `${origin}/next`);
    expect(asked).toEqual([`${origin}/next`]);
    await page.goBack();
    await page.goBack();
    expect(await page.evaluate("typeof bridge")).toBe("object");
  });

  it("can't send messages if it is foreign or in an inner frame, even from the isolated world", async () => {
    const origin = await serve(echo);
    const { window, user } = await open({ bridge: openBridge(["note"]) });
    const { page } = window;
    const heard: unknown[] = [];
    app.messages.on("note", (_sender, text) => heard.push(text));
    async function forge(text: string, inInnerFrame = false) {
      const { channel } = (user.browser.ownerOf(page.frameId!) as PageFrame).target!;
      const { frame, childFrames } = (await channel.send("Page.getFrameTree")).frameTree;
      const frameId = inInnerFrame ? childFrames![0]!.frame.id : frame.id;
      const world = await channel.send("Page.createIsolatedWorld", { frameId, worldName: "desktop" });
      const expression = `desktopTransmit('${JSON.stringify({ kind: "send", channel: "note", args: [text] })}')`;
      const answer = await channel.send("Runtime.evaluate", { expression, contextId: world.executionContextId });
      expect(answer.exceptionDetails).toBeUndefined();
    }
    await page.load(showing(origin, "<iframe src=/inner></iframe>"));
    await forge("framed", true);
    await goesTo(page, otherSite(origin));
    await forge("foreign");
    await page.load(origin);
    await forge("own");
    await eventually(() => expect(heard).toEqual(["own"]));
  });

  it("can't open another program by a redirect, which is passed to this program", async () => {
    const origin = await serve(echo);
    const { page } = (await open()).window;
    await page.load(origin);
    const asked: unknown[] = [];
    page.on("will-navigate", ({ url, isRedirect }) => isRedirect && asked.push(url));
    await Promise.all([next(page, "load-stopped"), page.evaluate('location.href = "/?to=some-program://login"')]);
    expect([asked, page.url]).toEqual([["some-program://login"], `${origin}/`]);
  });

  it("can't open windows without the program, neither from an inner frame, nor a sandbox, nor a link", async () => {
    const origin = await serve(echo);
    const { window, user } = await open();
    const { page } = window;
    const asked: string[] = [];
    page.setWindowOpenHandler(({ url }) => {
      asked.push(new URL(url).pathname);
      return url.endsWith("/allowed");
    });
    const opening = (path: string) => showing(otherSite(origin), `<script>open("${path}")</script>`);
    await page.load(
      showing(origin, `<iframe sandbox="allow-scripts" src="${opening("/sandboxed/allowed")}"></iframe>`),
    );
    await page.load(showing(origin, `<iframe src="${opening("/inner")}"></iframe>`));
    await eventually(() => expect(asked).toEqual(["/inner"]));

    const link = (attributes: string) => showing(origin, `<a ${attributes} style="position: fixed; inset: 0"></a>`);
    await page.load(link("href=/middle"));
    await user.clickOnceDrawn(page, 50, 50, "middle");
    await eventually(() => expect(asked).toEqual(["/inner", "/middle"]));
    await page.load(link("href=/allowed target=_blank"));
    const [popup] = await Promise.all([next(app, "popup-opened"), user.clickOnceDrawn(page, 50, 50)]);
    await eventually(() => expect((popup as PopupWindow).page.url).toBe(`${origin}/allowed`));
    expect(asked).toEqual(["/inner", "/middle", "/allowed"]);
    (popup as PopupWindow).close();
  });

  it.each(["own", "inner"])(
    "doesn't let the browser's shortcuts through by stopping them in its %s frame",
    async (where) => {
      const origin = await serve(echo);
      const { window, user } = await open();
      const stopper = `<input onkeydown="event.stopPropagation(); const before = event.defaultPrevented;
      setTimeout(() => told.postMessage([before, event.defaultPrevented], '*'))">
      <script>var told = ${where === "own" ? "window" : "parent"}; onfocus = () => document.querySelector("input").focus(); onfocus()</script>`;
      const frame = `<iframe src="${showing(otherSite(origin), stopper)}" onload="contentWindow.focus()"></iframe>`;
      await window.page.load(showing(origin, where === "own" ? stopper : frame));
      await window.page.evaluate("var seen; void (onmessage = ({ data }) => { seen = data; })");
      await eventually(async () => {
        // The page may have got the keyboard focus meanwhile, but still regards the frame as focused. It can only focus
        // the frame again after it has requested the focus itself.
        await window.page.evaluate("focus(); void document.querySelector('iframe')?.contentWindow.focus()");
        await user.press("d", { control: true });
        expect(await window.page.evaluate("seen")).toEqual([false, true]);
      });
    },
  );
});
