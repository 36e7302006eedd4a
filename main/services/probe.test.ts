import { once } from "node:events";
import { mkdirSync, writeFileSync } from "node:fs";
import { createServer } from "node:https";
import { type AddressInfo, connect, createServer as createRelay, type Server } from "node:net";
import { dirname } from "node:path";
import { certificatePath } from "@quorvel/service-host";
import { expect, onTestFinished, test, vi } from "vitest";
import { makeSelfSigned } from "../../backend/server/self-signed.ts";
import { folderWith } from "../base/testing/folder-with.ts";
import { probeGet } from "./index.ts";
import { isOwnService } from "./probe.ts";

function certificate() {
  const [validFrom, validTo] = [new Date(Date.now() - 1e7), new Date(Date.now() + 1e9)];
  return makeSelfSigned({ name: "services", hosts: ["localhost"], addresses: ["127.0.0.1"], validFrom, validTo });
}

async function portOf(server: Server): Promise<number> {
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void server.close());
  return (server.address() as AddressInfo).port;
}

/** Starts a service that, like the backend, refuses requests that were meant for another port. */
async function service(shown: { cert: string; key: string }, onRequest = () => {}): Promise<number> {
  const server = createServer(shown, ({ headers, socket }, response) => {
    onRequest();
    const isMeant = headers.host === `127.0.0.1:${socket.localPort}`;
    response.writeHead(isMeant ? 200 : 403, { Connection: "close" }).end("quorvel");
  });
  return portOf(server);
}

test("only a server with the certificate's key and the right port counts as a service of the program", async () => {
  const dataRoot = folderWith();
  vi.stubEnv("LUMARO_USER_DATA_ROOT", dataRoot);
  onTestFinished(() => void vi.unstubAllEnvs());
  const ours = certificate();
  let questions = 0;
  const port = await service(ours, () => questions++);
  expect(await isOwnService(`https://127.0.0.1:${port}/x`)).toBe(false);
  mkdirSync(dirname(certificatePath({ dataRoot })), { recursive: true });
  writeFileSync(certificatePath({ dataRoot }), ours.cert);

  const relay = createRelay((socket) => void socket.pipe(connect(port, "127.0.0.1")).pipe(socket));
  const [other, sentOn] = [await service(certificate()), await portOf(relay)];
  const addresses = [`https://127.0.0.1:${port}/x`, `wss://127.0.0.1:${port}/`, `https://127.0.0.1:${other}/`];
  const verdicts = [...addresses, `https://127.0.0.1:${sentOn}/`, `https://example.com:${port}/`].map(isOwnService);
  expect(await Promise.all(verdicts)).toEqual([true, true, false, false, false]);

  questions = 0;
  const connections = Array.from({ length: 20 }, (_, at) => isOwnService(`https://127.0.0.1:${port}/${at}`));
  expect(new Set(await Promise.all(connections))).toEqual(new Set([true]));
  expect(questions).toBe(2);
  expect((await probeGet(`https://127.0.0.1:${other}/health`, 5000)).ok).toBe(false);
});
