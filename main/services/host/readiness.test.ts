import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { describe, expect, onTestFinished, test } from "vitest";
import {
  classifyStartupFailure,
  probeGet,
  resolveServiceUrls,
  startManagedServices,
  waitForServices,
} from "../index.ts";
import { scratchSite } from "../testing/scratch-site.ts";

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener).listen(0, "127.0.0.1");
  onTestFinished(() => void server.close().closeAllConnections());
  await once(server, "listening");
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
}

test.each<[string, RequestListener, number, object]>([
  [
    "a redirect",
    (_, response) => response.writeHead(302, { location: "/" }).end("去"),
    60_000,
    { status: 302, body: "去" },
  ],
  ["a body that never ends", (_, response) => response.write("a"), 30, { status: 0, error: "timeout after 30ms" }],
  [
    "a broken body",
    (_, response) => response.write("a", () => response.socket?.end()),
    60_000,
    { error: "response aborted" },
  ],
  ["a hang-up", (request) => request.socket.destroy(), 60_000, { error: expect.stringMatching(/^ECONNRESET: /) }],
])("a probe reports %s", async (_, listener, timeoutMs, result) => {
  expect(await probeGet(await serve(listener), timeoutMs)).toMatchObject({ ok: false, ...result });
});

test("a probe never fails, and ends when it is cancelled", async () => {
  const cancel = new AbortController();
  const url = await serve(() => cancel.abort());
  expect((await probeGet(url, 60_000, cancel.signal)).error).toBe("probe cancelled");
  expect((await probeGet("/health", 60_000)).error).toBe("Invalid URL");
});

test("the wait ends when the page answers and the health route returns the program's name", async () => {
  const answers = { "/": [503, 200], "/health": ["somebody else", "QuorVel"] };
  const url = await serve(({ url: path }, response) => {
    if (path === "/") response.writeHead(answers["/"].shift() ?? 200).end();
    else response.end(path === "/health" ? (answers["/health"].shift() ?? "quorvel") : "");
  });
  const progress = new Set<string>();
  await waitForServices({
    frontendUrl: url,
    apiUrl: `${url}/`,
    pollIntervalMs: 1,
    onProgress: ({ frontendReady, apiReady }) => progress.add(`${frontendReady} ${apiReady}`),
  });
  expect([...progress]).toEqual(["false false", "true false", "true true"]);
});

test("a wait that runs out says why, and is classified as a time-out", async () => {
  const url = await serve((_, response) => response.writeHead(302).end());
  const error = await waitForServices({ frontendUrl: url, apiUrl: url, timeoutMs: 0 }).catch((failure) => failure);
  expect(error.message).toMatch(/after 0ms \(frontend: .+, api: not probed\)$/);
  expect(classifyStartupFailure(error.message)).toBe("LOCAL_SERVICES_TIMEOUT");
});

describe.skipIf(process.platform === "win32")("with an installed host", () => {
  /** Starts a host that writes the state, and then runs until its input ends. */
  async function startHost(state: object) {
    const site = scratchSite({ system: "win32", packaged: true });
    site.write("run/.keep", "");
    site.write("LumaroServiceHost.exe.config", "");
    site.writeProgram(
      "LumaroServiceHost.exe",
      `const state = { HostPid: process.pid, ProjectRoot: process.cwd(), ...${JSON.stringify(state)} };
       fs.writeFileSync("run/runtime-state.json", JSON.stringify(state));
       console.log("written");
       process.stdin.resume();`,
    );
    const handle = await startManagedServices({ installation: site, profile: "native" });
    onTestFinished(() => void handle.child.kill());
    await once(handle.child.stdout, "data");
    return handle;
  }

  test.each([
    [{ State: "ready", HostPid: 1 }, /does not belong to the current host \(expected pid=\d+, actual pid=1\)/],
    [{ State: "ready", ProjectRoot: null }, /does not belong/],
    [{ state: "FAILED" }, /^Native runtime state entered failed$/],
    [{ State: "Warming", frontendPort: 1, apiPort: 2 }, /URLs not available within 0ms \(last state: Warming\)$/],
  ])("the state %j gives no addresses", async (state, message) => {
    await expect(resolveServiceUrls(await startHost(state), { timeoutMs: 0 })).rejects.toThrow(message);
  });

  test("waiting for readiness ends as soon as the host exits, even during a probe", async () => {
    const serviceHandle = await startHost({});
    const url = await serve(() => serviceHandle.child.stdin.end());
    await expect(waitForServices({ frontendUrl: url, apiUrl: url, serviceHandle })).rejects.toMatchObject({
      code: "NATIVE_SERVICE_HOST_EXITED_EARLY",
    });
  });

  test("the start fails if the host can't be executed", async () => {
    const installation = scratchSite({ system: "win32", packaged: true });
    for (const name of ["LumaroServiceHost.exe", "LumaroServiceHost.exe.config"]) installation.write(name, "");
    await expect(startManagedServices({ installation, profile: "native" })).rejects.toMatchObject({
      code: "NATIVE_SERVICE_HOST_SPAWN_FAILED",
    });
  });
});
