/**
 * Decides which threads are followed: the open one, and those that were open before it, so that the person can return
 * to them without waiting.
 */
import { type JoinAnswer, QueueStateSchema } from "../../../shared/conversation/index.ts";
import { joinThreadRoom, type RoomMembership, useSocketStatus } from "../socket/index.ts";
import { loadNewestMessages } from "./history.ts";
import { withMessage } from "./thread-state.ts";
import { changeThreadState, followedThreadIds, forgetThread, getThreadState, keepThread } from "./thread-store.ts";

const FOLLOWED_THREADS = 12;

const rooms = new Map<string, RoomMembership>();
const rejoining = new Set<string>();

export function followThread(threadId: string): void {
  keepThread(threadId);
  if (!rooms.has(threadId)) {
    const room = joinThreadRoom(threadId, (answer) => onJoined(threadId, answer));
    rooms.set(threadId, room);
  } else if (getThreadState(threadId)?.historyStatus === "failed") catchUp(threadId);
  for (const id of followedThreadIds().slice(0, -FOLLOWED_THREADS)) unfollowThread(id);
  readWhileCutOff();
}

/**
 * Reads the histories over HTTP while there is no socket connection. After reconnecting, they are read again when the
 * rooms are joined.
 */
export function readWhileCutOff(): void {
  if (["connected", "connecting"].includes(useSocketStatus.getState())) return;
  for (const id of followedThreadIds()) {
    if (getThreadState(id)?.historyStatus === "loading") void loadNewestMessages(id);
  }
}

export function unfollowThread(threadId: string): void {
  rooms.get(threadId)?.leave();
  rooms.delete(threadId);
  rejoining.delete(threadId);
  forgetThread(threadId);
}

/** Reads the running reply, the queue and the newest messages again. */
export function catchUp(threadId: string): void {
  const room = rooms.get(threadId);
  if (!room || rejoining.has(threadId)) return;
  rejoining.add(threadId);
  room.rejoin();
}

function onJoined(threadId: string, answer: JoinAnswer): void {
  rejoining.delete(threadId);
  changeThreadState(threadId, (state) => {
    if (!answer.ok) return { ...state, historyStatus: "missing" };
    return { ...(answer.running ? withMessage(state, answer.running) : state), queue: QueueStateSchema.parse(answer) };
  });
  if (answer.ok) void loadNewestMessages(threadId);
}
