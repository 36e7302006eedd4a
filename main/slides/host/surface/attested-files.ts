/** The conversation page names no path: it hands on the backend's word that a deck lies in a project. */
import * as crypto from "node:crypto";
import { realpath, stat } from "node:fs/promises";
import { join } from "node:path";
import { liesInFolder } from "../../../../pptx-runtime/host-services/index.ts";
import { type OfficeArtifactClaims, verifyPptxArtifactAttestation } from "../../../../shared/office-tokens/index.ts";
import { isDeckName } from "../files/deck-files.ts";
import type { SaveOrigin, SlidesHost } from "../state/host.ts";

type Verifier = Pick<SlidesHost, "processSecret" | "consumedAttestations" | "savePolicy">;

/** With a thread in the token, that is whose the editor's saves are. */
export async function resolveAttestedFile(
  host: Verifier,
  token: string,
): Promise<{ path: string; origin?: SaveOrigin }> {
  const { filePath, projectPath, saveWorkspacePath, sourceRole, threadId } = spend(host, token);
  const [path, project] = await Promise.all([realpath(filePath), realpath(projectPath)]);
  if (!liesInFolder(path, project) || !isDeckName(path)) {
    throw new Error("PPTX artifact attestation does not resolve to a project PPTX");
  }
  if (!(await stat(path)).isFile()) throw new Error("PPTX artifact attestation target is not a regular file");
  if (saveWorkspacePath && sourceRole) {
    const grant = { workspacePath: saveWorkspacePath, sourceRole, readRoot: project, threadId };
    await host.savePolicy.registerSource(path, grant);
    if (threadId) return { path, origin: { threadId, workspacePath: await realpath(saveWorkspacePath) } };
  } else if (liesInFolder(path, join(project, "input"))) {
    await host.savePolicy.registerSource(path, { workspacePath: project, sourceRole: "input" });
  }
  return { path };
}

/** Waits for nothing, so two opens with one token never both pass. It stays spent even if the open fails. */
function spend({ processSecret, consumedAttestations }: Verifier, token: string): OfficeArtifactClaims {
  const now = Date.now();
  const digest = crypto.createHash("sha256").update(token).digest("base64url");
  for (const [spent, expiresAt] of consumedAttestations) if (expiresAt < now) consumedAttestations.delete(spent);
  if (consumedAttestations.has(digest)) throw new Error("PPTX artifact attestation was already consumed");
  const claims = verifyPptxArtifactAttestation(crypto, processSecret, token, now);
  consumedAttestations.set(digest, claims.expiresAt);
  return claims;
}
