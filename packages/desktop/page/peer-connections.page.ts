/**
 * A policy that lets a frame load nothing still lets its scripts call other computers, and such a call carries names
 * of the caller's choice. So a frame without an origin, as foreign content has, gets nothing to call with.
 */
export function withholdPeerConnections(): void {
  if (origin !== "null") return;
  for (const name of ["RTCPeerConnection", "webkitRTCPeerConnection"]) Reflect.deleteProperty(globalThis, name);
}
