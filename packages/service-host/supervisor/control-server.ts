import { once } from "node:events";
import { createServer } from "node:net";
import { firstLine, formatReply, parseRequest, type Verdict } from "../contract/control.ts";
import { createPipeName, pipePath } from "../contract/pipe-name.ts";

const MAX_REQUEST_LENGTH = 65_536;

export interface Controlled {
  readonly instanceId: string;
  readonly state: string;
  obey(command: string, reason: string): Verdict;
}

/**
 * Opens the control pipe and returns its name. Each request needs the instance id, which is only in the runtime state.
 */
export async function openControlPipe(system: NodeJS.Platform, host: Controlled): Promise<string> {
  const pipeName = createPipeName(system);
  const server = createServer((socket) => {
    let received = "";
    socket.on("error", () => socket.destroy());
    socket.setEncoding("utf8").on("data", (text) => {
      if (socket.writableEnded) return;
      received += text;
      const line = firstLine(received);
      if (line !== undefined) socket.end(answer(host, line));
      else if (received.length > MAX_REQUEST_LENGTH) socket.destroy();
    });
  });
  await once(server.listen(pipePath(system, pipeName)), "listening");
  return pipeName;
}

function answer(host: Controlled, line: string): string {
  const request = parseRequest(line);
  if (!request) return formatReply("", "", { errorCode: "INVALID_REQUEST" });
  const { instanceId, command, reason } = request;
  if (instanceId !== host.instanceId) return formatReply(instanceId, "", { errorCode: "INSTANCE_MISMATCH" });
  const verdict = host.obey(command, reason);
  return formatReply(instanceId, host.state, verdict);
}
