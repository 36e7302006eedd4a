import { X509Certificate } from "node:crypto";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { certificatePath } from "@quorvel/service-host";
import { expect, onTestFinished, test, vi } from "vitest";
import { obtainCertificate } from "./certificate.ts";

test.each([
  ["2027-06-01", true],
  ["2028-05-01", false],
  // A computer whose clock starts years ago, since its battery is empty.
  ["2001-01-01", true],
])("on %s, a certificate of May 2027 is kept: %s, and the one in use is valid", async (date, isKept) => {
  const dataRoot = mkdtempSync(join(tmpdir(), "quorvel-certificate-"));
  onTestFinished(() => {
    vi.useRealTimers();
    rmSync(dataRoot, { recursive: true });
  });
  mkdirSync(dirname(certificatePath({ dataRoot })));
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2027-05-15") });
  const first = await obtainCertificate({ dataRoot });
  vi.setSystemTime(new Date(date));
  const { cert } = await obtainCertificate({ dataRoot });
  expect(cert === first.cert).toBe(isKept);
  const { validFrom, validTo } = new X509Certificate(cert);
  expect(Date.parse(validFrom) < Date.now() && Date.now() < Date.parse(validTo)).toBe(true);
});
