import { mkdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { certificatePath } from "@quorvel/service-host";
import { type Certificate, obtainCertificate } from "../../backend/server/certificate.ts";
import type { Home } from "./program.ts";

/**
 * A certificate for a simulated website. This computer only trusts the certificate of the local services, so that one
 * is used.
 */
export async function trustedCertificate({ folder }: Home): Promise<Certificate> {
  const settings = { dataRoot: join(folder, ".quorvel") };
  mkdirSync(dirname(certificatePath(settings)), { recursive: true });
  return obtainCertificate(settings);
}
