/** Runs one HTTPS server behind both ports, so that they share routes, sessions and sockets. */
import { once } from "node:events";
import * as https from "node:https";
import * as net from "node:net";
import { getRequestListener } from "@hono/node-server";
import type { Hono } from "hono";
import { LOCAL_SERVER } from "../../machine/index.ts";
import type { Settings } from "../base/index.ts";
import type { Certificate } from "./certificate.ts";

export type Ports = Pick<Settings, "webPort" | "apiPort">;

export interface Listener {
  readonly server: https.Server;
  /**
   * Opens both ports. `onOpen` is called for each port before its first request. If one of them isn't available, both
   * are closed. If any port is allowed, the earlier one is tried first.
   */
  listen(
    ports: Ports & Pick<Settings, "mayUseOtherPorts">,
    earlier: Ports | undefined,
    onOpen: (port: number) => void,
  ): Promise<Ports>;
  close(): Promise<void>;
}

export function createListener(certificate: Certificate, app: Hono): Listener {
  const server = https.createServer(
    { ...certificate, ...LOCAL_SERVER },
    getRequestListener(app.fetch, { overrideGlobalObjects: false }),
  );
  const secondDoor = net.createServer({ noDelay: true }, (socket) => server.emit("connection", socket));
  const sockets = new Set<{ destroy(): void }>();
  server.on("connection", (socket) => sockets.add(socket.once("close", () => sockets.delete(socket))));

  const close = async () => {
    const closed = [server, secondDoor].map((one) => new Promise((resolve) => one.close(resolve)));
    for (const socket of sockets) socket.destroy();
    await Promise.all(closed);
  };
  const listen: Listener["listen"] = async ({ webPort, apiPort, mayUseOtherPorts }, earlier, onOpen) => {
    const open = async (door: net.Server, wanted: number, before = 0) => {
      const listenAt = (port: number) => once(door.listen(port, "127.0.0.1"), "listening");
      const isFixed = wanted > 0 && !mayUseOtherPorts;
      await (isFixed
        ? listenAt(wanted)
        : listenAt(before || wanted)
            .catch(() => listenAt(wanted))
            .catch(() => listenAt(0)));
      const { port } = door.address() as net.AddressInfo;
      onOpen(port);
      return port;
    };
    try {
      return {
        webPort: await open(server, webPort, earlier?.webPort),
        apiPort: await open(secondDoor, apiPort, earlier?.apiPort),
      };
    } catch (error) {
      await close();
      throw error;
    }
  };
  return { server, listen, close };
}
