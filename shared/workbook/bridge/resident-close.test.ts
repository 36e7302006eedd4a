import { expect, test } from "vitest";
import { parseResidentCloseReply, parseResidentCloseRequest, parseResidentTransferRequest } from "./resident-close.ts";

const id = (digit: number) => `0000000${digit}-0000-4000-8000-000000000000`;
const digest = (letter: string) => letter.repeat(64);
const source = { workbookSessionId: "w", rendererEpoch: 1, sessionId: id(1), sha256: digest("a") };
const capture = { saveId: id(2), mutationRevision: 5, payloadDigest: digest("b"), userStateDigest: digest("c") };
const receipt = {
  source,
  capture,
  artifactSha256: digest("d"),
  target: { path: "/a.xlsx", expectedDigest: null },
};
const request = { protocolVersion: 1, attemptId: id(3), phase: "verify", source };
const reply = { ...request, state: "clean", mutationRevision: 5, userStateDigest: digest("c"), receipt: null };

test.each<[object, boolean]>([
  [{}, true],
  [{ protocolVersion: 2 }, false],
  [{ phase: "close" }, false],
  [{ more: 1 }, false],
  [{ attemptId: "00000003-0000-9000-8000-000000000000" }, false],
])("a close request with %j", (change, isValid) => {
  const parse = () => parseResidentCloseRequest({ ...request, ...change });
  if (isValid) expect(parse()).toEqual(request);
  else expect(parse).toThrow("Invalid resident close payload");
});

test.each<[object, boolean]>([
  [{}, true],
  [{ receipt }, true],
  [{ receipt: undefined }, false],
  [{ receipt: { ...receipt, source: { ...source, rendererEpoch: 2 } } }, false],
  [{ phase: "prepare", receipt }, false],
  [{ phase: "status", state: "released" }, false],
  [{ phase: "release" }, false],
  [{ phase: "release", state: "blocked" }, true],
  [{ state: "dirty", userStateDigest: null }, false],
  [{ state: "blocked", userStateDigest: null, reason: "busy" }, true],
  [{ reason: "tired" }, false],
])("a close reply with %j", (change, isValid) => {
  const parse = () => parseResidentCloseReply({ ...reply, ...change });
  if (isValid) expect(parse()).toEqual({ ...reply, ...change });
  else expect(parse).toThrow("Invalid resident close payload");
});

test("a transfer is checked as what it says it is", () => {
  const transfer = { sessionId: id(1), transferId: id(4) };
  const of = (kind: string, more: object) => ({ attemptId: id(3), kind, request: { ...transfer, ...more } });
  expect(parseResidentTransferRequest(of("begin", { total: 7 }))).toEqual(of("begin", { total: 7 }));
  expect(() => parseResidentTransferRequest(of("abort", { total: 7 }))).toThrow("total");
  expect(() => parseResidentTransferRequest(of("end", {}))).toThrow("Invalid resident close payload");
});
