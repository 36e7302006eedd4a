import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { startProxy } from "../network/testing/proxy-server.ts";
import { startRig } from "../testing/rig.ts";

/** Simulates the web: requests to all hosts are answered here, by means of a proxy. */
async function web() {
  const server = createServer(({ url = "", headers: { host } }, response) => {
    const next = { "/moved": "/a.png", "/away": "http://evil.example/a.png?secret", "/in": "http://127.0.0.1:1/" }[url];
    response.writeHead(next ? 302 : 200, next ? { Location: next } : { "Content-Type": "image/png; x=1" });
    response.end(`${host}${url}`);
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const proxy = await startProxy({ targetPort: (server.address() as AddressInfo).port });
  onTestFinished(async () => {
    await proxy.close();
    server.close();
  });
  const { client } = await startRig();
  const form = { mode: "custom", hostname: "localhost", port: `${proxy.port}`, exceptions: "" } as const;
  await client.call("saveProxyConfig", { body: { ...form, authEnabled: false, username: "" } });
  const read = (address: string, consent?: "file" | "host") =>
    client.call("readWebFile", { body: { address, ...(consent && { consent }) } });
  return { client, read, asked: proxy.asked };
}

const picture = (words: string) => ({
  state: "here",
  mediaType: "image/png",
  contentBase64: Buffer.from(words).toString("base64"),
});

test("a host is only contacted after the person has asked for a file or allowed the host, until they revoke this", async () => {
  const { client, read, asked } = await web();
  const address = "http://pictures.example/a.png";
  expect(await read(address)).toEqual({ state: "unasked", address, host: "pictures.example" });
  expect(await read(address, "file")).toEqual(picture("pictures.example/a.png"));
  expect((await read(address)).state).toBe("unasked");
  expect(await read("http://pictures.example/moved", "host")).toEqual(picture("pictures.example/a.png"));
  expect((await read(address)).state).toBe("here");
  const [grant] = (await client.call("grants", {})).grants;
  expect(grant).toMatchObject({ place: "pictures.example" });
  await client.call("revokeGrant", { params: { id: grant?.id ?? "" } });
  expect((await read(address)).state).toBe("unasked");
  expect(asked).toHaveLength(4);
});

test("redirects to other hosts or to hosts that aren't public are refused", async () => {
  const { read, asked } = await web();
  const away = await read("http://pictures.example/away", "host");
  expect(away).toEqual({ state: "unasked", address: "http://evil.example/a.png?secret", host: "evil.example" });
  const near = [
    "http://pictures.example/in",
    "http://localhost:1/",
    "http://10.0.0.1/",
    "http://[::1]/",
    "http://a:b@c.example/",
  ];
  for (const address of near) expect(await read(address, "host")).toEqual({ state: "missing" });
  expect(asked).toEqual(["GET http://pictures.example/away", "GET http://pictures.example/in"]);
});
