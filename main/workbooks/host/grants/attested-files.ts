import { realpath, stat } from "node:fs/promises";
import { isAbsolute, relative } from "node:path";
import { isWorkbookPath } from "../../../../shared/index.ts";
import { verifyXlsxArtifactAttestation } from "../../../../shared/office-tokens/index.ts";
import { spendAttestation } from "../../../editor-surface/index.ts";
import type { WorkbookHost } from "../state/host.ts";

type Verifier = Pick<WorkbookHost, "consumedAttestations"> & {
  readonly options: Pick<WorkbookHost["options"], "processToken">;
};

export async function resolveAttestedFile(
  { options, consumedAttestations: consumed }: Verifier,
  token: string,
): Promise<{ path: string; threadId: string | undefined }> {
  const attestations = { noun: "XLSX", verify: verifyXlsxArtifactAttestation, secret: options.processToken, consumed };
  const { filePath, projectPath, threadId } = spendAttestation(attestations, token);
  const [path, project] = await Promise.all([realpath(filePath), realpath(projectPath)]);
  const within = relative(project, path);
  const isInProject = within !== "" && !/^\.\.($|[\\/])/.test(within) && !isAbsolute(within);
  if (!isInProject || !isWorkbookPath(path) || !(await stat(path)).isFile()) {
    throw new Error("XLSX artifact attestation does not resolve to a project workbook");
  }
  return { path, threadId };
}
