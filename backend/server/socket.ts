import type * as https from "node:https";
import { Server } from "socket.io";
import { type JoinAnswer, threadOfRoom, threadRoom } from "../../shared/conversation/index.ts";
import { compact } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import { sessionOf, sessionRoom } from "../login/index.ts";
import { findThread } from "../threads/index.ts";
import { queueState } from "../turns/index.ts";
import { isOwnRequest } from "./own-origin.ts";

export function createSocketServer(): Backend["pages"] {
  return new Server({ serveClient: false });
}

export function serveSocket(backend: Backend, server: https.Server): void {
  const { pages } = backend;
  pages.attach(server, {
    allowRequest: ({ headers }, admit) => admit(null, isOwnRequest(backend, headers.host, headers.origin)),
  });
  // A page is refused before it is connected, since one that is disconnected tries again immediately.
  pages.use((socket, next) => {
    const session = sessionOf(backend, socket.handshake.headers, socket.handshake.auth.token);
    if (!session) return next(new Error("UNAUTHENTICATED"));
    void socket.join(sessionRoom(session));
    next();
  });
  pages.on("connection", (socket) => {
    socket.on("join_room", (room, answer) => {
      const joined = joinAnswer(backend, threadOfRoom(room));
      // Joining and answering happen in one step, so that no event is lost in between.
      if (joined.ok) void socket.join(threadRoom(joined.threadId));
      if (typeof answer === "function") answer(joined);
    });
    socket.on("leave_room", (room) => {
      if (threadOfRoom(room)) void socket.leave(room);
    });
  });
}

function joinAnswer(backend: Backend, threadId: string | undefined): JoinAnswer {
  if (!threadId || !findThread(backend, threadId)) return { ok: false, code: "THREAD_NOT_FOUND" };
  return compact({
    ok: true,
    threadId,
    ...queueState(backend, threadId),
    running: backend.turns.get(threadId)?.reply.message,
  });
}
