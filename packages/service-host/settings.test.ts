import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { EnvHttpProxyAgent, request } from "undici";
import { expect, onTestFinished, test } from "vitest";
import { readSettings } from "./settings.ts";

const NO_SERVER = "http://127.0.0.1:1";

test.each([
  {},
  { NO_PROXY: ".intranet.example" },
  { no_proxy: ".intranet.example", NO_PROXY: "127.0.0.1" },
  { no_proxy: "*" },
])("the backend reaches this computer's servers without the proxy, with %o", async (env) => {
  const server = createServer((_, response) => response.end()).listen(0, "127.0.0.1");
  onTestFinished(() => void server.close());
  await new Promise((resolve) => server.once("listening", resolve));
  const { no_proxy: noProxy, NO_PROXY } = readSettings([], env).backendEnv;
  expect(NO_PROXY).toBe(noProxy);
  const dispatcher = new EnvHttpProxyAgent({ httpProxy: NO_SERVER, ...(noProxy && { noProxy }) });
  onTestFinished(() => dispatcher.close());
  const { port } = server.address() as AddressInfo;
  const { statusCode, body } = await request(`http://127.0.0.1:${port}/`, { dispatcher });
  await body.dump();
  expect(statusCode).toBe(200);
});
