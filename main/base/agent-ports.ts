/** The ports of the editors' agent servers. Both this process and the backend read them from the environment. */
import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";

const USUAL_PORTS = { TOVEL_PPTX_MCP_PORT: 27_201, TOVEL_XLSX_MCP_PORT: 27_203 };

/**
 * Chooses the ports. If no port is configured and the usual one is in use, another one is chosen. Two people may be
 * logged in to the same computer, and Windows reserves whole ranges of ports.
 */
export async function chooseAgentPorts(env = process.env, usualPorts: Record<string, number> = USUAL_PORTS) {
  for (const [setting, usual] of Object.entries(usualPorts)) {
    const port = env[setting] ? usual : await freePort(usual);
    if (port !== usual) env[setting] = String(port);
  }
}

async function freePort(wanted: number): Promise<number> {
  const server = createServer();
  const listenAt = (port: number) => once(server.listen(port, "127.0.0.1"), "listening");
  await listenAt(wanted).catch(() => listenAt(0));
  const { port } = server.address() as AddressInfo;
  await once(server.close(), "close");
  return port;
}
