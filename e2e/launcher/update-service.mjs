/**
 * Is loaded into each Node process of the program. In the backend, it acts as the service that has downloaded an
 * update.
 */
import http from "node:http";
import https from "node:https";
import { basename, dirname, join } from "node:path";

const ROUTE = "/api/download/install-ready?";
const isBackend = basename(dirname(process.argv[1] ?? "")) === "backend";

for (const { prototype } of isBackend ? [http.Server, https.Server] : []) {
  const { emit } = prototype;
  prototype.emit = function (event, ...given) {
    const [request, response] = given;
    if (event !== "request" || !request.url.startsWith(ROUTE)) return emit.call(this, event, ...given);
    response.end(JSON.stringify({ status: "success", filePath: join(process.env.HOME ?? "", "setup.exe") }));
    return true;
  };
}
