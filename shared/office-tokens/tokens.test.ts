import * as crypto from "node:crypto";
import { expect, test } from "vitest";
import {
  issuePptxArtifactAttestation,
  issuePptxSaveReceipt,
  type OfficeArtifact,
  readPptxSaveReceipt,
  verifyPptxArtifactAttestation,
} from "./index.ts";

const SECRET = "s".repeat(32);
const ISSUED_AT = 1_000_000;
const ARTIFACT = { filePath: "/项目/output/a.pptx", projectPath: "/项目", userId: "ada" };
const SAVED = {
  documentId: "d",
  path: "/p/a.pptx",
  sourceRevision: 3,
  stateId: "s",
  outputHash: "a".repeat(64),
  savedAt: 5,
};

const attest = (more: Partial<OfficeArtifact> = {}, secret = SECRET) =>
  issuePptxArtifactAttestation(crypto, secret, { ...ARTIFACT, ...more }, ISSUED_AT);
const verify = (token: string, now = ISSUED_AT) => verifyPptxArtifactAttestation(crypto, SECRET, token, now);

test("an attestation is valid for a minute, with a tolerance of five seconds", () => {
  for (const ms of [-5000, 60_000]) expect(verify(attest(), ISSUED_AT + ms)).toMatchObject(ARTIFACT);
  for (const ms of [-5001, 60_001]) expect(() => verify(attest(), ISSUED_AT + ms)).toThrow("expired");
});

test("a token that is foreign, changed, encoded differently or of another kind is refused", () => {
  const token = attest();
  const altered = token.slice(0, 70) + (token[70] === "A" ? "B" : "A") + token.slice(71);
  const respelled = `${token.slice(0, 40)} ${token.slice(40)}`;
  const receipt = issuePptxSaveReceipt(crypto, SECRET, "t", SAVED).replace("pptx-save", "pptx-artifact");
  for (const bad of [attest({}, "t".repeat(32)), altered, respelled, receipt, token.slice(0, 30)]) {
    expect(() => verify(bad)).toThrow("PPTX artifact attestation is invalid");
  }
  expect(() => verify(attest({ sourceRole: "input" }))).toThrow("claims are invalid");
});

test("a receipt is read only with its secret, and isn't issued with a weak one", () => {
  const receipt = issuePptxSaveReceipt(crypto, SECRET, "t", SAVED);
  expect(readPptxSaveReceipt(crypto, SECRET, receipt)).toEqual({
    version: 1,
    threadId: "t",
    ...SAVED,
    expiresAt: 60_005,
  });
  expect(readPptxSaveReceipt(crypto, "t".repeat(32), receipt)).toBeUndefined();
  expect(() => issuePptxSaveReceipt(crypto, "short", "t", SAVED)).toThrow("issuer is invalid");
});
