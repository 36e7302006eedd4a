import { createPrivateKey, X509Certificate } from "node:crypto";
import { expect, test } from "vitest";
import { makeSelfSigned } from "./self-signed.ts";

test.each(["2027-01-31T04:05:06Z", "2050-01-31T04:05:06Z"])(
  "a certificate is only valid for its own hosts, until %s",
  (end) => {
    const { cert, key } = makeSelfSigned({
      name: "本机服务 ".repeat(10),
      hosts: ["localhost", "a.example"],
      addresses: ["127.0.0.1"],
      validFrom: new Date("2026-12-01T00:00:00Z"),
      validTo: new Date(end),
    });
    const read = new X509Certificate(cert);
    expect(read.verify(read.publicKey) && read.checkPrivateKey(createPrivateKey(key))).toBe(true);
    expect([read.checkHost("a.example"), read.checkHost("b.example")]).toEqual(["a.example", undefined]);
    expect([read.checkIP("127.0.0.1"), read.checkIP("127.0.0.2")]).toEqual(["127.0.0.1", undefined]);
    expect([Date.parse(read.validTo), read.ca]).toEqual([Date.parse(end), false]);
  },
);
