import { expect, test } from "vitest";
import { checkInternalCall, parsePptxInternalSendEnvelope } from "./index.ts";

const gesture = (...commands: object[]) => ({ gestureId: "g", expectedRevision: 0, commands });
const ink = (...lengths: number[]) => ({
  eventId: "e",
  sequence: 1,
  strokes: lengths.map((length) => ({ color: "red", points: Array(length).fill({ x: 0, y: 1 }) })),
});

test.each([
  ["accepted", "invoke", "editor", "commitGesture", gesture({ op: "setShapeAdjust", target: { slide: 0 } })],
  ["invalid", "invoke", "editor", "commitGesture", gesture({ op: "a" }, { op: "b" })],
  ["invalid", "invoke", "editor", "commitGesture", gesture({ op: "a", target: { el: "" } })],
  ["unauthorized", "invoke", "audience", "commitGesture", gesture({ op: "a" })],
  ["unauthorized", "send", "editor", "commitGesture", gesture({ op: "a" })],
  ["unauthorized", "send", "editor", "ackPresenterInk", { eventId: "e", sequence: 1 }],
  ["unauthorized", "invoke", "editor", "constructor", {}],
  ["accepted", "invoke", "editor", "registerPublicPathAlias", { alias: "/a".repeat(200), operation: "open-pptx" }],
  ["accepted", "event", "audience", "replaceInkSnapshot", ink(...Array(64).fill(4096))],
  ["invalid", "event", "audience", "replaceInkSnapshot", ink(...Array(64).fill(4096), 1)],
] as const)("%s: %s of an %s, %s (%#)", (verdict, direction, role, method, request) => {
  const call = checkInternalCall(direction, role, { method, request });
  expect(typeof call === "string" ? call : "accepted").toBe(verdict);
});

test("an envelope must be of this contract and this view, and have exactly its keys", () => {
  const stamp = { contractHash: "a", internalContractHash: "b", viewEpoch: "c" };
  const envelope = { ...stamp, clientSequence: 1, method: "viewReady", request: {} };
  expect(parsePptxInternalSendEnvelope(envelope, stamp)).toEqual(envelope);
  for (const change of [
    { contractHash: "b" },
    { internalContractHash: "a" },
    { viewEpoch: "" },
    { clientSequence: 0 },
    { more: 1 },
  ]) {
    expect(parsePptxInternalSendEnvelope({ ...envelope, ...change }, stamp)).toBeUndefined();
  }
});
