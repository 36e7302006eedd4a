/** A small proxy for tests, which records the requests. It doesn't load Vitest. */
import { once } from "node:events";
import { createServer, request as httpRequest, type IncomingMessage } from "node:http";
import { type AddressInfo, connect } from "node:net";

export interface ProxyServer {
  readonly port: number;
  /** The method and the target of each request, in order. */
  readonly asked: string[];
  close(): Promise<void>;
}

interface ProxyOptions {
  /** The port that receives all requests, whatever their target is. */
  readonly targetPort: number;
  /** The login as `name:password`. Other requests get status 407. */
  readonly login?: string;
}

export async function startProxy({ targetPort, login }: ProxyOptions): Promise<ProxyServer> {
  const asked: string[] = [];
  const expected = login && `Basic ${Buffer.from(login).toString("base64")}`;
  const isWelcome = ({ method, url, headers }: IncomingMessage) => {
    asked.push(`${method} ${url}`);
    return !expected || headers["proxy-authorization"] === expected;
  };
  const server = createServer((incoming, answer) => {
    if (!isWelcome(incoming)) return void answer.writeHead(407, { "Proxy-Authenticate": "Basic" }).end();
    const { method, headers, url = "" } = incoming;
    const { pathname: path } = new URL(url);
    const onward = httpRequest({ host: "127.0.0.1", port: targetPort, method, path, headers }, (response) => {
      response.pipe(answer.writeHead(response.statusCode ?? 502, response.headers));
    });
    incoming.pipe(onward.on("error", () => answer.writeHead(502).end()));
  });
  server.on("connect", (incoming, socket) => {
    socket.on("error", () => {});
    if (!isWelcome(incoming)) return void socket.end("HTTP/1.1 407 Proxy Authentication Required\r\n\r\n");
    const onward = connect(targetPort, "127.0.0.1", () => socket.write("HTTP/1.1 200 Connection Established\r\n\r\n"));
    onward.on("error", () => socket.end("HTTP/1.1 502 Bad Gateway\r\n\r\n"));
    socket.pipe(onward).pipe(socket);
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  return {
    port: (server.address() as AddressInfo).port,
    asked,
    async close() {
      const closed = once(server, "close");
      server.close().closeAllConnections();
      await closed;
    },
  };
}
