import { existsSync, readFileSync, symlinkSync } from "node:fs";
import { dirname, join } from "node:path";
import { gzipSync } from "node:zlib";
import { describe, expect, it } from "vitest";
import type { DesktopPage, DownloadRequest } from "../index.ts";
import { eventually, next, useDesktop } from "../testing/test-desktop.ts";
import { serve } from "../testing/test-server.ts";

const { app, folder, file, open, blank } = useDesktop(() => ({
  acceptsCertificate: () => true,
  proxy: "direct",
}));

const PICTURE = '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"/>';
const picture = () => new Response(PICTURE, { headers: { "Content-Type": "image/svg+xml" } });
const fetched = (page: DesktopPage, url: string) =>
  page.evaluate(`fetch(${JSON.stringify(url)}).then((response) => response.text(), () => "refused")`);
const widthOf = (page: DesktopPage, src: string) =>
  page.evaluate(`{ const image = new Image(); image.src = "${src}"; image.decode().then(() => image.width, () => 0) }`);

/** A short video that the browser itself has recorded. It is first red and then blue. */
async function recordFilm(page: DesktopPage): Promise<Buffer> {
  const frames = (await page.evaluate(`(async () => {
    const frames = [];
    const output = (chunk) => { const bytes = new Uint8Array(chunk.byteLength); chunk.copyTo(bytes); frames.push([...bytes]); };
    const encoder = new VideoEncoder({ output, error: console.error });
    encoder.configure({ codec: "vp8", width: 16, height: 16 });
    for (const [index, fillStyle] of ["red", "blue"].entries()) {
      const canvas = new OffscreenCanvas(16, 16);
      Object.assign(canvas.getContext("2d"), { fillStyle }).fillRect(0, 0, 16, 16);
      encoder.encode(new VideoFrame(canvas, { timestamp: index * 1e7 }), { keyFrame: true });
    }
    await encoder.flush();
    return frames;
  })()`)) as number[][];
  const number = (value: number) => Buffer.from(value.toString(16).padStart(8, "0"), "hex");
  const tag = (id: string, ...parts: Buffer[]) => {
    const body = Buffer.concat(parts);
    return Buffer.concat([Buffer.from(id, "hex"), number(0x10000000 + body.length), body]);
  };
  const size = tag("e0", tag("b0", number(16)), tag("ba", number(16)));
  const track = tag("ae", tag("d7", number(1)), tag("83", number(1)), tag("86", Buffer.from("V_VP8")), size);
  const twentySeconds = tag("4489", Buffer.from("469c4000", "hex"));
  const head = [tag("1549a966", tag("2ad7b1", number(1e6)), twentySeconds), tag("1654ae6b", track)];
  // With the padding, the second frame isn't in the first piece that the player gets.
  const clusters = frames.flatMap((frame, index) => [
    tag("1f43b675", tag("e7", number(index * 10_000)), tag("a3", Buffer.from([0x81, 0, 0, 0x80, ...frame]))),
    tag("ec", Buffer.alloc(index === 0 ? 5 * 2 ** 20 : 1)),
  ]);
  return Buffer.concat([tag("1a45dfa3", tag("4282", Buffer.from("webm"))), tag("18538067", ...head, ...clusters)]);
}

describe("a session", () => {
  it("serves a picture and a seekable video from a private scheme, under a policy, to its own pages only", async () => {
    const session = app.session("media");
    session.setResponseHeadersFilter((headers, { resourceType }) => {
      if (resourceType === "mainFrame") headers.set("Content-Security-Policy", "default-src deck-media:");
    });
    const { window } = await open({ session });
    const outsider = window.createView().page;
    await outsider.loadFile(blank);
    const film = await recordFilm(outsider);
    const starts: number[] = [];
    session.handleScheme("deck-media", (request) => {
      if (request.url === "deck-media://resource/picture") return picture();
      const [start = 0, last = 0] = request.headers.get("Range")!.match(/\d+/g)!.map(Number);
      const piece = film.subarray(start, last + 1);
      const range = `bytes ${start}-${start + piece.length - 1}/${film.length}`;
      starts.push(start);
      const headers = { "Content-Type": "video/webm", "Accept-Ranges": "bytes", "Content-Range": range };
      return new Response(new Uint8Array(piece), { status: 206, headers });
    });
    await window.page.loadFile(blank);
    file("pages/own.svg", PICTURE);

    expect(await widthOf(window.page, "deck-media://resource/picture")).toBe(30);
    expect([await widthOf(window.page, "own.svg"), await widthOf(outsider, "own.svg")]).toEqual([0, 30]);
    expect(await widthOf(outsider, "deck-media://resource/picture")).toBe(0);
    const seek = `new Promise((resolve, reject) => {
      const video = Object.assign(document.createElement("video"), { src: "deck-media://resource/film" });
      video.onerror = () => reject(video.error.message);
      video.onloadedmetadata = () => { video.currentTime = 10; };
      video.onseeked = () => resolve([video.currentTime, video.seekable.end(0), video.videoWidth]);
    })`;
    expect(await window.page.evaluate(seek)).toEqual([10, 20, 16]);
    expect(Math.max(...starts)).toBeGreaterThanOrEqual(4 * 2 ** 20);
  });

  it("serves page files from their root and nothing beside it", async () => {
    const secret = file("secrets/a.txt", "secret");
    file("pages/assets/文 件.txt", "inside");
    symlinkSync(dirname(secret), join(folder, "pages/link"), "junction");
    const { page } = (await open()).window;
    await page.loadFile(blank);
    expect(await fetched(page, "assets/文 件.txt")).toBe("inside");
    for (const url of ["../secrets/a.txt", "..%2Fsecrets%2Fa.txt", "link/a.txt", `file://${secret}`, "missing.txt"]) {
      expect(await fetched(page, url), url).toBe("refused");
    }
  });

  it("cancels, answers and changes requests, also those of inner frames and workers", async () => {
    const origin = await serve((request, response) => {
      const headers = { "Content-Type": "text/html", "Content-Encoding": "gzip", "X-Frame-Options": "DENY" };
      response.writeHead(
        200,
        request.url === "/" ? { ...headers, "Content-Security-Policy": "frame-ancestors 'none'" } : {},
      );
      response.end(request.url === "/" ? gzipSync("<body>embedded") : request.headers["x-app"]);
    });
    const session = app.session("rules");
    const inner =
      '<script>fetch("/answered").then((r) => r.text()).then((text) => parent.postMessage(text, "*"))</script>';
    session.setRequestFilter(({ url, headers }) => {
      if (url.endsWith("/cancelled")) return { action: "cancel" };
      if (url.endsWith("/faulty")) throw new Error("fault");
      if (url.endsWith("/answered")) return { action: "answer", response: new Response("answer") };
      if (url === "https://inner.example/") {
        return { action: "answer", response: new Response(inner, { headers: { "Content-Type": "text/html" } }) };
      }
      headers.set("X-App", "mine");
      return { action: "continue", headers };
    });
    session.setResponseHeadersFilter((headers) => headers.set("X-Seen", "yes"));
    const { page } = (await open({ session })).window;
    await page.load(origin);

    expect(await page.evaluate("document.body.textContent")).toBe("embedded");
    const answers = await Promise.all(
      ["/cancelled", "/faulty", "/answered", "/header"].map((url) => fetched(page, url)),
    );
    expect(answers).toEqual(["refused", "refused", "answer", "mine"]);
    expect(await page.evaluate('fetch("/header").then(({ headers }) => headers.get("X-Seen"))')).toBe("yes");
    const framed = `document.body.innerHTML = '<iframe src="https://inner.example/"></iframe>';
      new Promise((resolve) => { onmessage = ({ data }) => resolve(data); })`;
    expect(await page.evaluate(framed)).toBe("answer");
    const work = JSON.stringify(`fetch("${origin}/answered").then((r) => r.text()).then(postMessage)`);
    const worker = `new Promise((resolve) => { new Worker(URL.createObjectURL(new Blob([${work}]))).onmessage = ({ data }) => resolve(data); })`;
    expect(await page.evaluate(worker)).toBe("answer");
  });

  it("refuses permissions and downloads unless the program grants them", async () => {
    const session = app.session("grants");
    const { page } = (await open({ session })).window;
    const states = () =>
      page.evaluate(`Promise.all(["microphone", "camera", "notifications"].map(async (name) =>
        (await navigator.permissions.query({ name })).state))`);
    await page.loadFile(blank);
    expect(await states()).toEqual(["denied", "denied", "denied"]);
    session.setPermissionHandler((permission) => permission === "microphone");
    await page.loadFile(blank);
    expect(await states()).toEqual(["granted", "denied", "denied"]);

    const downloads: DownloadRequest[] = [];
    session.setDownloadHandler((download) => {
      downloads.push(download);
      return download.suggestedName === "kept.txt" ? join(folder, "kept.txt") : undefined;
    });
    for (const download of ["refused.txt", "kept.txt"]) {
      const link = `{ download: "${download}", href: URL.createObjectURL(new Blob(["content"])) }`;
      await page.evaluate(`Object.assign(document.createElement("a"), ${link}).click()`, { userGesture: true });
      await eventually(() => expect(downloads.at(-1)?.suggestedName).toBe(download));
    }
    expect(await Promise.all(downloads.map(({ saved }) => saved))).toEqual([false, true]);
    expect([existsSync(join(folder, "refused.txt")), readFileSync(join(folder, "kept.txt"), "utf8")]).toEqual([
      false,
      "content",
    ]);
  });

  it("gives a local service its same-site cookies over its own certificate, and keeps them from other sessions", async () => {
    const origin = await serve((request, response) => {
      const cookie = { "/login": "sid=1; SameSite=Lax; Secure; HttpOnly", "/other": "other=2; SameSite=None; Secure" }[
        request.url!
      ];
      response.writeHead(200, { "Content-Type": "text/html", ...(cookie && { "Set-Cookie": cookie }) });
      response.end(request.headers.cookie ?? "none");
    }, "https");
    const { window, user } = await open({ firstPartyWith: "https://127.0.0.1" });
    const { page } = window;
    await page.load(`${origin}/login`);
    await app.cookies.set({ url: origin, name: "given", value: "3" });
    expect(await fetched(page, "/")).toBe("sid=1; given=3");
    await app.cookies.remove(origin, "given");
    expect(await app.cookies.get({ url: origin })).toMatchObject([{ name: "sid", value: "1", httpOnly: true }]);

    const apart = window.createView({ session: app.session("apart") }).page;
    await apart.load(`${origin}/other`);
    await apart.evaluate('localStorage.kept = "yes"');
    expect([await fetched(apart, "/"), await fetched(page, "/")]).toEqual(["other=2", "sid=1"]);
    expect(await app.cookies.get()).toMatchObject([{ name: "sid" }]);
    apart.close();
    await apart.session.clearStorage();
    const later = window.createView({ session: apart.session }).page;
    await later.load(origin);
    expect(await later.evaluate("[document.body.textContent, localStorage.length]")).toEqual(["none", 0]);
    expect(await fetched(page, "/")).toBe("sid=1");

    await Promise.all([next(page, "renderer-gone"), user.crash(page)]);
    await page.load(origin);
    expect(await page.evaluate("document.body.textContent")).toBe("sid=1");
  });

  it("prints a private scheme's document to a PDF of the page's own size", async () => {
    const session = app.session("print");
    const html = `<style>@page { size: 13.5in 7.5in } body { margin: 0 } img { display: block; break-after: page }</style>
      <img src="page/0"><img src="deck-print://job/page/1">`;
    const headers = {
      "Content-Type": "text/html",
      "Content-Security-Policy": "default-src deck-print: 'unsafe-inline'",
    };
    session.handleScheme("deck-print", ({ url }) =>
      url.includes("/page/") ? picture() : new Response(html, { headers }),
    );
    const page = await app.createOffscreenPage({ session });
    await page.load("deck-print://job/document");
    expect(await page.evaluate("[...document.images].map((image) => image.naturalWidth)")).toEqual([30, 30]);
    const pdf = Buffer.from(await page.printToPdf()).toString("latin1");
    expect(pdf.match(/MediaBox \[.*?\]/g)).toEqual(["MediaBox [0 0 972 540]", "MediaBox [0 0 972 540]"]);
    page.close();
  });
});
