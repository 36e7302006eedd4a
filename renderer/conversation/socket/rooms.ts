import { type JoinAnswer, threadRoom } from "../../../shared/conversation/index.ts";
import { registerReconnectCallback, socket } from "./connection.ts";

export interface RoomMembership {
  /** Requests the running reply again, for instance after a gap in its events. */
  rejoin(): void;
  leave(): void;
}

const memberships = new Map<RoomMembership, string>();

// This callback is registered first, so that the rooms are joined before others catch up.
registerReconnectCallback(() => {
  for (const membership of memberships.keys()) membership.rejoin();
});

/** Joins the room of a thread. `onJoined` is called for each answer, also after a reconnection. */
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
