import * as crypto from "node:crypto";
import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { issueXlsxArtifactAttestation } from "../../../../shared/office-tokens/index.ts";
import { folderWith } from "../../../base/testing/folder-with.ts";
import { resolveAttestedFile } from "./attested-files.ts";

const processToken = "s".repeat(36);

test("a token opens a workbook of its project, and no second time", async () => {
  const folder = folderWith({ "p/a.csv": "1", "p/b.xlsb": "1", "secrets/c.xlsx": "1" });
  const projectPath = join(folder, "p");
  symlinkSync(join(folder, "secrets"), join(projectPath, "link"), "junction");
  const host = { options: { processToken }, consumedAttestations: new Map<string, number>() };
  const attest = (filePath: string) =>
    issueXlsxArtifactAttestation(crypto, processToken, { filePath, projectPath, userId: "u", threadId: "t" });

  const token = attest(join(projectPath, "a.csv"));
  expect(await resolveAttestedFile(host, token)).toEqual({ path: join(projectPath, "a.csv"), threadId: "t" });
  await expect(resolveAttestedFile(host, token)).rejects.toThrow("already consumed");

  for (const outside of ["b.xlsb", "link/c.xlsx", "../secrets/c.xlsx", "."]) {
    const refused = attest(join(projectPath, outside));
    await expect(resolveAttestedFile(host, refused)).rejects.toThrow("does not resolve to a project workbook");
    await expect(resolveAttestedFile(host, refused)).rejects.toThrow("already consumed");
  }
});
