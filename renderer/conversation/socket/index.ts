/** The page's one event socket, and its rooms. */
export { connectSocket, onSocketEvent, registerReconnectCallback, useSocketStatus } from "./connection.ts";
export { joinThreadRoom, type RoomMembership } from "./rooms.ts";
