import { expect, test } from "vitest";
import { parseXlsxAgentReplyEnvelope, parseXlsxAgentRequestEnvelope } from "./agents.ts";

const request = {
  requestId: "r1",
  workbookSessionId: "w1",
  rendererEpoch: 2,
  revision: 3,
  tool: "read_range",
  input: null,
};
const reply = {
  requestId: "r1",
  workbookSessionId: "w1",
  rendererEpoch: 2,
  startRevision: 3,
  endRevision: 4,
  ok: true,
};
const error = { code: "C", message: "m" };

test.each<[object, string | undefined]>([
  [{}, undefined],
  [{ requestId: "r\n", extra: 1 }, "request envelope contains unknown key: extra"],
  [{ input: undefined }, "request envelope requires a defined own input property"],
  [{ requestId: "r\n" }, "requestId must be a non-empty printable string"],
  [{ workbookSessionId: "w".repeat(257) }, "workbookSessionId must be a non-empty printable string"],
  [{ revision: 1.5 }, "revision must be a non-negative safe integer"],
])("a request with %j: %s", (change, refusal) => {
  const parse = () => parseXlsxAgentRequestEnvelope({ ...request, ...change });
  if (refusal) expect(parse).toThrow(refusal);
  else expect(parse()).toEqual(request);
});

test("a request can't inherit its input from a prototype", () => {
  const { input, ...rest } = request;
  const inherited = Object.assign(Object.create({ input }), rest);
  expect(() => parseXlsxAgentRequestEnvelope(inherited)).toThrow("own input property");
});

test.each<[object, string | object]>([
  [{}, reply],
  [{ endRevision: 3 }, { ...reply, endRevision: 3 }],
  [{ endRevision: 2 }, "reply revision range is invalid"],
  [{ ok: 1 }, "reply ok must be boolean"],
  [{ error: null }, "successful reply cannot contain error"],
  [{ ok: false }, "failed reply requires error"],
  [{ ok: false, error: { code: "C" } }, "reply error must contain code and message"],
  [
    { ok: false, error: { ...error, detail: 1 }, result: { partiallyApplied: true } },
    { ...reply, ok: false, error, result: { partiallyApplied: true } },
  ],
])("a reply with %j", (change, expected) => {
  const parse = () => parseXlsxAgentReplyEnvelope({ ...reply, ...change });
  if (typeof expected === "string") expect(parse).toThrow(expected);
  else expect(parse()).toStrictEqual(expected);
});
