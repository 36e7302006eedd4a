import { type JoinAnswer, threadRoom } from "../../../shared/conversation/index.ts";
import { registerReconnectCallback, socket } from "./connection.ts";

export interface RoomMembership {
  /** Asks anew for the running reply, as after a gap in its events. */
  rejoin(): void;
  leave(): void;
}

const memberships = new Map<RoomMembership, string>();

// Before anyone else's, so that catching up finds the rooms joined.
registerReconnectCallback(() => {
  for (const membership of memberships.keys()) membership.rejoin();
});

/** `onJoined` runs again after every reconnection. */
export function joinThreadRoom(threadId: string, onJoined: (answer: JoinAnswer) => void): RoomMembership {
  const room = threadRoom(threadId);
  const membership: RoomMembership = {
    rejoin() {
      if (!socket.connected || !memberships.has(membership)) return;
      socket.emit("join_room", room, (answer) => memberships.has(membership) && onJoined(answer));
    },
    leave() {
      memberships.delete(membership);
      if (socket.connected && ![...memberships.values()].includes(room)) socket.emit("leave_room", room);
    },
  };
  memberships.set(membership, room);
  membership.rejoin();
  return membership;
}
