import { once } from "node:events";
import { readFileSync } from "node:fs";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { expect, onTestFinished, test, vi } from "vitest";
import { logFilePath } from "../../base/index.ts";
import { folderWith } from "../../base/testing/folder-with.ts";
import { configureExcelAddinOnStartup } from "../startup/excel-addin.ts";
import { requestOfficeAddin } from "./office-addin.ts";

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener).listen(0, "127.0.0.1");
  onTestFinished(() => void server.close());
  await once(server, "listening");
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

const answering = (status: number, body = "") => serve((_, response) => response.writeHead(status).end(body));

test("requests to the local API contain the desktop's capability, and requests to other hosts are refused", async () => {
  const url = await serve(async (request, response) => {
    const { method, headers } = request;
    const { "x-quorvel-desktop-capability": capability, "content-length": length } = headers;
    response.end(JSON.stringify({ path: request.url, method, capability, length, body: await text(request) }));
  });
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv("QUORVEL_DESKTOP_CAPABILITY_TOKEN", "T0ken=");
  const ask = () =>
    requestOfficeAddin(`${url}//`, "/api/x", { body: { 名: 1 }, headers: { "X-Quorvel-Desktop-Capability": "a" } });
  const sent = { path: "/api/x", method: "POST", length: "9", body: '{"名":1}' };
  expect(await ask()).toEqual({ ...sent, capability: "T0ken=" });
  vi.stubEnv("QUORVEL_DESKTOP_CAPABILITY_TOKEN", "");
  expect(await ask()).toEqual({ ...sent, capability: "a" });
  await expect(requestOfficeAddin("", "/api/x")).rejects.toThrow("API URL is not ready");
  await expect(requestOfficeAddin("https://127.0.0.1.example.com/", "/api/x")).rejects.toThrow(
    "Office Add-in API must use a loopback URL (got 127.0.0.1.example.com)",
  );
});

test.each([
  [200, "", "ready"],
  [204, "", "ready"],
  [200, "<html>", "ready"],
  [200, '{"status":"absent"}', "absent"],
])("an answer of %s with '%s' counts as an installed add-in", async (status, body, told) => {
  expect(await startupLog(await answering(status, body))).toEqual([
    "INFO [excel-addin] installer requested Excel Add-in configuration before the frontend loads",
    `INFO [excel-addin] installer-triggered configuration succeeded (status: ${told})`,
  ]);
});

test("an add-in that can't be installed doesn't stop the start", async () => {
  const outcome = async (url: string) => (await startupLog(url)).at(-1)?.replace(/^.*did not complete/, "");
  expect(await outcome(await answering(200, '{"status":"certificate-ready"}'))).toBe(" (status: certificate-ready)");
  expect(await outcome(await answering(302))).toBe(": Office Add-in request failed (302)");
  expect(await outcome("http://127.0.0.1:1")).toContain("ECONNREFUSED");
  const silent = await serve(() => {});
  await expect(requestOfficeAddin(silent, "/", { timeoutMs: 50 })).rejects.toThrow(
    "Office Add-in request timed out after 50ms",
  );
});

async function startupLog(url: string): Promise<string[]> {
  vi.stubEnv("QUORVEL_LOG_DIR", folderWith());
  await configureExcelAddinOnStartup(url);
  const lines = readFileSync(logFilePath(), "utf8").trim().split("\n");
  vi.unstubAllEnvs();
  return lines.map((line) => line.split(" | ")).map(([, level, , message]) => `${level} ${message}`);
}
