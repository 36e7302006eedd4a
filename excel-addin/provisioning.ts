/**
 * Registers the add-in with Excel for the current user. Office loads add-ins that are registered for developers. It
 * only shows a task pane if the system trusts the certificate of its address.
 */
import { X509Certificate } from "node:crypto";
import { readFile } from "node:fs/promises";
import type { ExcelAddinStatus } from "../shared/conversation/index.ts";
import { isExcelRunning, resolveExcelPath } from "./installed-excel.ts";
import { addinManifestPath, readManifestIdentity } from "./manifest.ts";
import { runTool, type ToolRun } from "./tools.ts";

interface AddinSite {
  readonly projectRoot: string;
  /** The path of the certificate of the local services, which provide the task pane. */
  readonly certificatePath: string;
}

const DEVELOPER_KEY = "HKCU\\Software\\Microsoft\\Office\\16.0\\WEF\\Developer";
/** The time for the person's answer, since Windows asks before it trusts or removes a certificate. */
const ANSWER_TIMEOUT_MS = 80_000;

export async function excelAddinStatus(site: AddinSite): Promise<ExcelAddinStatus> {
  const id = await addinIdOf(site);
  if (!id || !(await resolveExcelPath())) return "unavailable";
  const { failure } = await runTool("reg.exe", ["query", DEVELOPER_KEY, "/v", id]);
  return !failure && (await isTrusted(site)) ? "ready" : "absent";
}

/** "absent" if the person has refused the certificate when Windows asked about it. */
export async function provisionExcelAddin(site: AddinSite): Promise<ExcelAddinStatus> {
  if ((await excelAddinStatus(site)) === "unavailable") return "unavailable";
  if (!(await isTrusted(site))) {
    const { failure } = await runCertutil("-f", "-addstore", "Root", site.certificatePath);
    if (failure) return "absent";
  }
  if (!(await register(site))) return "certificate-ready";
  return (await isExcelRunning()) ? "waiting-for-excel" : "ready";
}

/**
 * Registers the manifest again, whose path changes with an update or a move. The registered path can't be read in every
 * language.
 */
export async function syncExcelAddinManifest(site: AddinSite): Promise<ExcelAddinStatus> {
  const status = await excelAddinStatus(site);
  if (status === "ready") await register(site);
  return status;
}

export async function removeExcelAddin(site: AddinSite): Promise<ExcelAddinStatus> {
  const id = await addinIdOf(site);
  if (id) {
    await runTool("reg.exe", ["delete", DEVELOPER_KEY, "/v", id, "/f"]);
    if (await isTrusted(site)) await runCertutil("-delstore", "Root", await thumbprintOf(site));
  }
  return excelAddinStatus(site);
}

async function addinIdOf({ projectRoot }: AddinSite): Promise<string | undefined> {
  const manifest = await readFile(addinManifestPath(projectRoot), "utf8").catch(() => undefined);
  return manifest && readManifestIdentity(manifest).id;
}

async function register(site: AddinSite): Promise<boolean> {
  const id = (await addinIdOf(site)) ?? "";
  const manifest = addinManifestPath(site.projectRoot);
  const { failure } = await runTool("reg.exe", ["add", DEVELOPER_KEY, "/v", id, "/t", "REG_SZ", "/d", manifest, "/f"]);
  return !failure;
}

async function isTrusted(site: AddinSite): Promise<boolean> {
  const { failure } = await runCertutil("-store", "Root", await thumbprintOf(site));
  return !failure;
}

async function thumbprintOf({ certificatePath }: AddinSite): Promise<string> {
  return new X509Certificate(await readFile(certificatePath)).fingerprint.replaceAll(":", "");
}

function runCertutil(...args: readonly string[]): Promise<ToolRun> {
  return runTool("certutil.exe", ["-user", ...args], { timeoutMs: ANSWER_TIMEOUT_MS });
}
