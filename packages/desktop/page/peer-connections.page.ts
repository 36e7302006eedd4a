/**
 * Removes the functions for peer connections. Frames with foreign content have no origin and can't load anything, but
 * they could still connect to other computers, and send data in the names of these.
 */
export function withholdPeerConnections(): void {
  if (origin !== "null") return;
  for (const name of ["RTCPeerConnection", "webkitRTCPeerConnection"]) Reflect.deleteProperty(globalThis, name);
}
