import { expect, test } from "vitest";
import { decodeFramedTurn, encodeFramedTurn } from "./index.ts";

const encode = (payload: unknown) =>
  Buffer.from(
    encodeFramedTurn({ turnId: "turn:a", baseSeq: 0, messages: [{ messageId: "message:a", role: "user", payload }] }),
  );
const TURN = encode({ ts: "2026-01-01T00:00:00.000Z", text: "abc" });

test("an encoded turn has the same bytes as in existing files", () => {
  expect(TURN).toHaveLength(422);
  expect(TURN.toString()).toContain("e1d320145b839e817e3885864b43d36ed8a227242cb72e9cc55b5967e0075f0a");
});

test.each([
  ["TURN_FRAME_PARTIAL", TURN.subarray(0, 400)],
  ["TURN_FRAME_OVERSIZE", Buffer.from("00100001", "hex")],
  ["TURN_FRAME_INVALID", Buffer.alloc(4)],
  ["TURN_CHECKSUM_MISMATCH", Buffer.from(TURN.toString("latin1").replace('"abc"', '"abd"'), "latin1")],
])("%s", (code, bytes) => expect(() => decodeFramedTurn(bytes)).toThrow(code));

test.each([
  ["https://me:pw@a.example/x?token=1", "https://a.example/x"],
  ["ftp://me:pw@a.example", "ftp://me:[REDACTED_CREDENTIALS]@a.example"],
  ["bearer abcdef, Cookie: a=b\nnext", "Bearer [redacted:credential], [redacted:cookie]\nnext"],
  ["see /home/me/a.txt and a/home/b", "see [redacted:absolute-path] and a/home/b"],
  [String.raw`打开C:\Users\张 三\a.txt 失败`, "打开[redacted:absolute-path] 失败"],
  [
    { apiKey: "k", handle: "h", n: Number.NaN },
    { apiKey: "[redacted:secret]", handle: "[redacted:capability]", n: "[redacted:number]" },
  ],
])("%j is stored redacted", (given, stored) => {
  expect(decodeFramedTurn(encode(given)).messages[0]?.payload).toEqual(stored);
});
