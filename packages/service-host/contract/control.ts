/** Sends commands to a host: one line of tab-separated fields in each direction, and a connection for each command. */
import { connect } from "node:net";
import { pipePath } from "./pipe-name.ts";

const VERSION = "v1";
const MIN_TIMEOUT_MS = 250;

export interface ControlAddress {
  readonly system: NodeJS.Platform;
  /** The name of the pipe. Except on Windows, it is the path of a socket. */
  readonly pipeName: string;
  readonly instanceId: string;
}

export interface ControlRequest extends ControlAddress {
  readonly command: "Stop" | "Restart" | "Status";
  readonly reason: string;
  readonly timeoutMs: number;
}

export interface NativeHostCommandResult {
  readonly accepted: boolean;
  /** The answer. This and the four fields from it are undefined if there was none. */
  readonly response?: string;
  readonly instanceId?: string;
  readonly state?: string;
  readonly errorCode?: string;
  readonly message?: string;
  /** The error. Undefined if the command was accepted. */
  readonly error?: string;
  readonly transportErrorCode?: string;
}

export interface RecoveryContext {
  readonly launchId: string;
  readonly desktopRecoveryId: string;
  readonly trigger: string;
  readonly attempt: number;
}

/** The host's answer. With an error code, it is a refusal. */
export interface Verdict {
  readonly errorCode?: string;
  readonly message?: string;
}

const encodeProtocolField = (text: string) => Buffer.from(text).toString("base64");

const decodeProtocolField = (field = "") =>
  /^[A-Za-z0-9+/]*={0,2}$/.test(field) ? Buffer.from(field, "base64").toString() : "";

export function encodeRecoveryContext({ launchId, desktopRecoveryId, trigger, attempt }: RecoveryContext): string {
  return `launchId=${launchId};desktopRecoveryId=${desktopRecoveryId};trigger=${trigger};attempt=${attempt}`;
}

export function recoveryIdIn(reason: string): string | undefined {
  return /(?:^|;)desktopRecoveryId=([^;]+)/.exec(reason)?.[1];
}

/**
 * Whether the host's pipe no longer exists. A named pipe disappears with its host, whereas the file of a socket remains
 * after a crash and refuses connections.
 */
export function isPipeGone({ transportErrorCode }: NativeHostCommandResult): boolean {
  return transportErrorCode === "ENOENT" || transportErrorCode === "ECONNREFUSED";
}

export function firstLine(text: string): string | undefined {
  return /^([^\n]*?)\r?\n/.exec(text)?.[1];
}

/** Parses a request. Undefined if it has another version. */
export function parseRequest(line: string) {
  const [version, instanceId, command = "", , reason] = line.split("\t");
  if (version !== VERSION) return undefined;
  return { instanceId: decodeProtocolField(instanceId), command, reason: decodeProtocolField(reason) };
}

export function formatReply(instanceId: string, state: string, { errorCode = "", message = "" }: Verdict): string {
  const fields = [instanceId, state, errorCode, message].map(encodeProtocolField);
  return `${[VERSION, errorCode ? "error" : "ok", ...fields].join("\t")}\n`;
}

function formatRequest({ instanceId, command, reason }: ControlRequest): string {
  const requestId = `${Date.now()}-${Math.random().toString(16).slice(2)}`;
  const fields = [
    encodeProtocolField(instanceId),
    command,
    encodeProtocolField(requestId),
    encodeProtocolField(reason),
  ];
  return `${[VERSION, ...fields].join("\t")}\n`;
}

function parseReply(response: string, request: ControlRequest): NativeHostCommandResult {
  const [version, status, ...encoded] = response.split("\t");
  const [instanceId = "", state = "", errorCode = "", message = ""] = encoded.map(decodeProtocolField);
  const accepted = version === VERSION && status === "ok" && instanceId === request.instanceId;
  const error = message || errorCode || response || `invalid ${request.command.toLowerCase()} response`;
  return { accepted, response, instanceId, state, errorCode, message, ...(!accepted && { error }) };
}

/** Sends a command once. Never rejects: all errors are returned as a result that wasn't accepted. */
export function requestNativeServiceHostCommand(request: ControlRequest): Promise<NativeHostCommandResult> {
  const { system, pipeName, instanceId, timeoutMs } = request;
  return new Promise((resolve) => {
    if (!pipeName || !instanceId) {
      return resolve({ accepted: false, error: "runtime state is missing PipeName or InstanceId" });
    }
    const socket = connect({ path: pipePath(system, pipeName) }, () => socket.write(formatRequest(request)));
    const settle = (result: NativeHostCommandResult) => {
      clearTimeout(timer);
      socket.destroy();
      resolve(result);
    };
    const timer = setTimeout(
      () => settle({ accepted: false, error: `named pipe timeout after ${timeoutMs}ms` }),
      Math.max(MIN_TIMEOUT_MS, timeoutMs),
    );
    let received = "";
    socket.setEncoding("utf8").on("data", (text) => {
      received += text;
      const line = firstLine(received);
      if (line !== undefined) settle(parseReply(line, request));
    });
    socket.on("error", ({ code, message }: NodeJS.ErrnoException) =>
      settle({
        accepted: false,
        error: message,
        ...(code && { error: `${code}: ${message}`, transportErrorCode: code }),
      }),
    );
    socket.on("close", () => settle({ accepted: false, error: "named pipe closed before stop response" }));
  });
}
