import { io, type Socket } from "socket.io-client";
import { create } from "zustand";
import type {
  ClientToServerEvents,
  QueueEntry,
  ServerToClientEvents,
  SocketEvent,
  SocketEventName,
} from "../../../shared/conversation/index.ts";
import { useIdentity } from "../backend-access/index.ts";
import { openThreadId } from "../base/index.ts";
import { applyDebugCaptureSetting, recordSocketDiagnostic } from "../diagnostics/index.ts";

/** The backend runs on this computer and returns within seconds, so longer pauses make no sense. */
const MAX_PAUSE_MS = 2000;

type SocketStatus = "connecting" | "connected" | "connect-error" | "disconnected";

export const useSocketStatus = create<SocketStatus>(() => "connecting");

export const socket: Socket<ServerToClientEvents, ClientToServerEvents> = io({
  autoConnect: false,
  transports: ["websocket", "polling"],
  withCredentials: true,
  reconnectionDelay: 300,
  reconnectionDelayMax: MAX_PAUSE_MS,
  auth(give) {
    const { userId, token } = useIdentity.getState();
    give({ userId, token });
  },
});

const reconnectCallbacks = new Set<() => void>();

/** Registers a function that catches up with missed events. It runs on every connection, including the first. */
export function registerReconnectCallback(callback: () => void): () => void {
  reconnectCallbacks.add(callback);
  return () => reconnectCallbacks.delete(callback);
}

export function onSocketEvent<Name extends SocketEventName>(
  name: Name,
  handler: (event: SocketEvent<Name>) => void,
): () => void {
  // The library's types don't support a name that is a type parameter.
  const events: Socket = socket;
  events.on<string>(name, handler);
  return () => events.off<string>(name, handler);
}

function capture(event: string, fields: { readonly type?: string; readonly queue?: readonly QueueEntry[] }): void {
  const { type, queue } = fields;
  const queueStatuses = queue?.map(({ status }) => status);
  recordSocketDiagnostic({
    action: type,
    ...fields,
    ...(event === "agent_message" && { origin: "stream", isFinal: type === "done" }),
    event,
    routeThreadId: openThreadId(),
    queueLength: queue?.length,
    queueStatuses,
  });
}

function onConnect(): void {
  useSocketStatus.setState("connected");
  for (const callback of reconnectCallbacks) {
    try {
      callback();
    } catch (error) {
      console.error("[socket-provider] reconnect callback failed", error);
    }
  }
}

function onDisconnect(reason: Socket.DisconnectReason): void {
  useSocketStatus.setState("disconnected");
  console.info("[socket-provider] disconnected", reason);
  // After this reason, the client doesn't reconnect by itself.
  if (reason === "io server disconnect") socket.connect();
}

/**
 * Connects the socket until the returned function is called. `onRefused` is called when the backend no longer accepts
 * the session.
 */
export function connectSocket(onRefused: () => void): () => void {
  let retry: ReturnType<typeof setTimeout> | undefined;
  function onError(error: Error) {
    useSocketStatus.setState("connect-error");
    console.warn("[socket-provider] connect_error", error.message);
    if (socket.active) return;
    onRefused();
    // The client gives up after a refusal, but the session may be valid again later.
    retry = setTimeout(() => socket.connect(), MAX_PAUSE_MS);
  }
  if (applyDebugCaptureSetting()) socket.onAny(capture);
  socket.on("connect", onConnect).on("connect_error", onError).on("disconnect", onDisconnect).connect();
  return () => {
    clearTimeout(retry);
    socket.offAny(capture);
    socket.off("connect", onConnect).off("connect_error", onError).off("disconnect", onDisconnect).disconnect();
    useSocketStatus.setState("connecting");
  };
}
