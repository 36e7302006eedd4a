/** The conversation page names no path: it hands on the backend's word that a workbook lies in a project. */
import * as crypto from "node:crypto";
import { realpath, stat } from "node:fs/promises";
import { extname, isAbsolute, relative } from "node:path";
import { type OfficeArtifactClaims, verifyXlsxArtifactAttestation } from "../../../../shared/office-tokens/index.ts";
import type { WorkbookHost } from "../state/host.ts";

type Verifier = Pick<WorkbookHost, "consumedAttestations"> & {
  readonly options: Pick<WorkbookHost["options"], "processToken">;
};

export const WORKBOOK_EXTENSIONS = [".xlsx", ".xlsm", ".xls", ".csv"];

export async function resolveAttestedFile(
  host: Verifier,
  token: string,
): Promise<{ path: string; threadId: string | undefined }> {
  const { filePath, projectPath, threadId } = spend(host, token);
  const [path, project] = await Promise.all([realpath(filePath), realpath(projectPath)]);
  const within = relative(project, path);
  const isInProject = within !== "" && !/^\.\.($|[\\/])/.test(within) && !isAbsolute(within);
  const isWorkbook = WORKBOOK_EXTENSIONS.includes(extname(path).toLowerCase());
  if (!isInProject || !isWorkbook || !(await stat(path)).isFile()) {
    throw new Error("XLSX artifact attestation does not resolve to a project workbook");
  }
  return { path, threadId };
}

/** Waits for nothing, so two opens with one token never both pass. It stays spent even if the open fails. */
function spend({ options, consumedAttestations }: Verifier, token: string): OfficeArtifactClaims {
  const now = Date.now();
  const digest = crypto.createHash("sha256").update(token).digest("base64url");
  for (const [spent, expiresAt] of consumedAttestations) if (expiresAt < now) consumedAttestations.delete(spent);
  if (consumedAttestations.has(digest)) throw new Error("XLSX artifact attestation was already consumed");
  const claims = verifyXlsxArtifactAttestation(crypto, options.processToken, token, now);
  consumedAttestations.set(digest, claims.expiresAt);
  return claims;
}
