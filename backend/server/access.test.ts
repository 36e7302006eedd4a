import { once } from "node:events";
import { writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import { runInNewContext } from "node:vm";
import { expect, onTestFinished, test } from "vitest";
import { freePort } from "../../e2e/driver/free-port.ts";
import { DESKTOP_CAPABILITY_HEADER, ROUTES, type Route } from "../../shared/conversation/index.ts";
import type { Settings } from "../base/index.ts";
import { startBackend } from "../start.ts";
import { CAPABILITY } from "../testing/client.ts";
import { clientOf, filesHolding, startRig, temporaryFolder, until } from "../testing/rig.ts";

test("without a valid session, only the public routes answer", async () => {
  const { client } = await startRig();
  const forged = { "X-Quorvel-User": "local-user", Authorization: "Bearer guess", Cookie: "qv_sid=guess" };
  const open: string[] = [];
  for (const { method, path } of Object.values<Route>(ROUTES)) {
    const { status } = await client.raw(method, path, forged, method === "POST" ? {} : undefined);
    if (status !== 401 && status !== 403) open.push(path);
  }
  expect(open).toEqual(["/api/islogin", "/api/login/callback", "/api/distribution-policy", "/api/script-frame"]);
  expect(JSON.parse((await client.raw("GET", "/api/islogin", forged)).text)).toEqual({ islogin: false });
  await expect(client.connect("guess", forged)).rejects.toThrow("UNAUTHENTICATED");
});

test("the frame for scripts only accepts content from the program's own page", async () => {
  const { client } = await startRig();
  const { text } = await client.raw("GET", ROUTES.scriptFrame.path);
  const location = new URL(client.url);
  const parent = { postMessage() {} };
  const written: string[] = [];
  runInNewContext(/<script>(.*)<\/script>/s.exec(text)?.[1] ?? "", {
    location,
    parent,
    document: { open() {}, close() {}, write: (html: string) => written.push(html) },
    addEventListener(_type: string, hear: (message: object) => void) {
      for (const origin of ["https://example.com", "null", location.origin]) {
        hear({ source: parent, origin, data: { html: origin } });
      }
    },
  });
  expect(written).toEqual([location.origin]);
});

test("a foreign origin or host gets nothing, even with the session", async () => {
  const { client } = await startRig();
  const foreign: Record<string, string>[] = [
    { Origin: "https://example.com" },
    { Origin: "null" },
    { Origin: "https://127.0.0.1:1" },
    { Host: `rebound.example:${new URL(client.url).port}` },
  ];
  for (const headers of foreign) {
    await expect(client.call("createThread", { body: {} }, headers)).rejects.toThrow("FORBIDDEN");
    await expect(client.connect(client.token, headers)).rejects.toThrow();
    expect((await client.raw("GET", "/socket.io/?EIO=4&transport=polling", headers)).status).toBe(403);
  }
  const own = { Origin: new URL(client.url).origin };
  expect(await client.call("listThreads", {}, own)).toEqual({ threads: [] });
  await client.connect(client.token, own);
});

test("a code is valid once, its session is valid for both ports, and ends everywhere with a logout", async () => {
  const { client, apiUrl, dataRoot } = await startRig();
  await expect(client.call("loginCode", {}, { [DESKTOP_CAPABILITY_HEADER]: "guess" })).rejects.toThrow("FORBIDDEN");
  const code = await client.call("loginCode", {}, { [DESKTOP_CAPABILITY_HEADER]: CAPABILITY });
  const login = await client.raw("POST", "/api/login/callback", {}, code);
  const [setCookie = ""] = login.headers["set-cookie"] ?? [];
  expect(setCookie).toMatch(/^qv_sid=.+HttpOnly; Secure; SameSite=Strict/);
  expect(await client.raw("POST", "/api/login/callback", {}, code)).toMatchObject({
    status: 400,
    text: expect.stringContaining('"success":false'),
  });
  expect(filesHolding(dataRoot, JSON.parse(login.text).sessionId)).toEqual([]);

  const cookie = { Cookie: setCookie.split(";")[0] ?? "" };
  const api = clientOf(apiUrl, dataRoot);
  expect((await api.raw("GET", "/api/agents", cookie)).status).toBe(200);
  const socket = await api.connect("", cookie);
  await client.raw("POST", "/api/logout", cookie);
  await until(() => expect(socket.connected).toBe(false));
  expect((await api.raw("GET", "/api/agents", cookie)).status).toBe(401);
});

test("only the page's files and the health routes are served", async () => {
  const { client } = await startRig();
  const expected = [
    ["/", 200, "root"],
    ["/thread/7", 200, "root"],
    ["/assets/main.js", 200, "start()"],
    ["/assets/gone.js", 404, "NOT_FOUND"],
    ["/api/unknown", 404, "NOT_FOUND"],
    ["/health", 200, "quorvel"],
    ["/health/ready", 200, "quorvel"],
  ] as const;
  for (const [path, status, text] of expected) {
    expect(await client.raw("GET", path), path).toMatchObject({ status, text: expect.stringContaining(text) });
  }
  for (const up of ["/../", "/%2e%2e/", "/..%2f", "/..%5c"]) {
    expect((await client.raw("GET", `${up}backend/certificate-key.pem`)).text).not.toContain("PRIVATE KEY");
  }
  await expect(client.call("modelMarket", {})).rejects.toThrow(/501.*NOT_AVAILABLE/);
  const images = ["a.png", "b.png"].map((name) => new File([name], name));
  const wish = { title: "甘特图", type: "feature", description: "给项目经理", images } as const;
  await expect(client.call("createWish", { body: wish })).rejects.toThrow(/501.*NOT_AVAILABLE/);
});

test("the page may run its own inline script, and no other", async () => {
  const { client, settings } = await startRig();
  writeFileSync(join(settings.pageFolder, "index.html"), "<script>alert('Hello, world.');</script>");
  for (const path of ["/", "/index.html", "/thread/7"]) {
    expect((await client.raw("GET", path)).headers["content-security-policy"], path).toContain(
      "script-src 'self' 'wasm-unsafe-eval' 'sha256-qznLcsROx4GACP2dm0UCKCzCG+HiZ1guq6ZZDob/Tng=';",
    );
  }
});

test("a body is checked for its size and its form", async () => {
  const { client } = await startRig();
  const { id } = await client.newThread();
  await expect(client.send(id, "长".repeat(2_000_000))).rejects.toThrow("TOO_LARGE");
  await expect(client.send(id, " \n")).rejects.toThrow("INVALID_REQUEST");
  await expect(client.addModel("file:///etc")).rejects.toThrow("INVALID_REQUEST");
  await expect(client.addModel("https://me:secret@example.com")).rejects.toThrow("INVALID_REQUEST");
});

test("a second backend starts neither on the same store nor on a busy port that was chosen", async () => {
  const { settings, client } = await startRig();
  await expect(startBackend(settings)).rejects.toThrow("another backend");
  const elsewhere = { ...settings, dataRoot: temporaryFolder() };
  await expect(startBackend({ ...elsewhere, apiPort: Number(new URL(client.url).port) })).rejects.toThrow("EADDRINUSE");
  const usual = await startBackend({ ...elsewhere, apiPort: Number(new URL(client.url).port), mayUseOtherPorts: true });
  expect(usual.apiUrl).not.toBe(client.url);
  await usual.stop();
  await (await startBackend(elsewhere)).stop();
});

test("without a configured port, the page keeps its port at the next start, unless another program uses it", async () => {
  const settings = { ...(await startRig()).settings, dataRoot: temporaryFolder() };
  const startAgain = async (ports?: Pick<Settings, "webPort" | "apiPort">) => {
    const { frontendUrl, apiUrl, stop } = await startBackend({ ...settings, ...ports });
    await stop();
    return { frontendUrl, apiUrl };
  };
  // The system could assign its own ports to another program between the starts.
  const [webPort, apiPort] = [Number(await freePort()), Number(await freePort())];
  const first = await startAgain({ webPort, apiPort });
  expect(await startAgain()).toEqual(first);
  const stranger = createServer().listen(Number(new URL(first.frontendUrl).port), "127.0.0.1");
  onTestFinished(() => void stranger.close());
  await once(stranger, "listening");
  const elsewhere = await startAgain();
  expect(elsewhere).toEqual({ frontendUrl: expect.not.stringMatching(first.frontendUrl), apiUrl: first.apiUrl });
});
