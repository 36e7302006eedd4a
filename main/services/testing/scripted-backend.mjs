// Replaces the backend in tests. `BACKEND_SCRIPT` makes it "exit" at once, or "hang" before it listens.
import { writeFileSync } from "node:fs";
import { createServer } from "node:http";

const { BACKEND_SCRIPT, QUORVEL_API_PORT, QUORVEL_RUN_DIR } = process.env;

writeFileSync(`${QUORVEL_RUN_DIR}/backend-env.json`, JSON.stringify(process.env));
process.on("disconnect", () => process.exit(0));
if (!process.connected) process.exit(0);

if (BACKEND_SCRIPT === "exit") {
  console.error("the store is damaged");
  process.exit(7);
}

if (BACKEND_SCRIPT !== "hang") {
  const server = createServer((_, response) => response.end("Quorvel"));
  server.listen(Number(QUORVEL_API_PORT), "127.0.0.1", () => {
    const url = `http://127.0.0.1:${/** @type {import("node:net").AddressInfo} */ (server.address()).port}`;
    console.log(`[backend] listening ${JSON.stringify({ frontendUrl: `${url}/`, apiUrl: url })}`);
  });
}
