/** The page's only event socket, and the rooms that it joins. */
export { connectSocket, onSocketEvent, registerReconnectCallback, useSocketStatus } from "./connection.ts";
export { joinThreadRoom, type RoomMembership } from "./rooms.ts";
