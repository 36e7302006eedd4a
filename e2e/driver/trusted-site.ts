import { mkdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { certificatePath } from "@quorvel/service-host";
import { type Certificate, obtainCertificate } from "../../backend/server/certificate.ts";
import type { Home } from "./program.ts";

/** On this computer only the local services' certificate is trusted, so a site that stands for one of the web borrows it. */
export async function trustedCertificate({ folder }: Home): Promise<Certificate> {
  const settings = { dataRoot: join(folder, ".quorvel") };
  mkdirSync(dirname(certificatePath(settings)), { recursive: true });
  return obtainCertificate(settings);
}
