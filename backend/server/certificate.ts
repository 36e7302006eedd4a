import { createPrivateKey, X509Certificate } from "node:crypto";
import { readFile, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { certificatePath } from "@quorvel/service-host";
import { PRIVATE_FILE_MODE } from "../../machine/index.ts";
import type { Settings } from "../base/index.ts";
import { makeSelfSigned } from "./self-signed.ts";

/** A certificate in PEM format. */
export interface Certificate {
  readonly cert: string;
  readonly key: string;
}

const DAY_MS = 86_400_000;
const VALID_DAYS = 365;
const RENEW_DAYS_AHEAD = 60;

/** Returns this user's certificate. A new one is created if it is damaged or about to expire. */
export async function obtainCertificate(settings: Pick<Settings, "dataRoot">): Promise<Certificate> {
  const certPath = certificatePath(settings);
  const keyPath = join(dirname(certPath), "certificate-key.pem");
  const kept = await readUsable(certPath, keyPath).catch(() => undefined);
  if (kept) return kept;
  const { cert, key } = makeSelfSigned({
    name: "Quorvel local services",
    hosts: ["localhost"],
    addresses: ["127.0.0.1"],
    // An old computer may start with a date of years ago until it has asked for the time.
    validFrom: new Date(0),
    validTo: new Date(Date.now() + VALID_DAYS * DAY_MS),
  });
  await writeFile(keyPath, key, { mode: PRIVATE_FILE_MODE });
  await writeFile(certPath, cert);
  return { cert, key };
}

async function readUsable(certPath: string, keyPath: string): Promise<Certificate | undefined> {
  const [cert, key] = await Promise.all([readFile(certPath, "utf8"), readFile(keyPath, "utf8")]);
  const parsed = new X509Certificate(cert);
  const lasts = Date.parse(parsed.validTo) > Date.now() + RENEW_DAYS_AHEAD * DAY_MS;
  return lasts && parsed.checkPrivateKey(createPrivateKey(key)) ? { cert, key } : undefined;
}
