/** The folder that the main process shares with the local backend. It depends on the edition. */
import { mkdirSync, readFileSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { isOneOf, MIB } from "../../shared/index.ts";

const LUMARO_DISTRIBUTIONS = ["vespin", "orlet"] as const;
const DISTRIBUTION_PROFILE_MAX_BYTES = MIB;
const PACKAGED_DISTRIBUTION_MARKER = join(import.meta.dirname, "active-distribution.json");

export function isCarrierId(id: string | null): id is (typeof LUMARO_DISTRIBUTIONS)[number] {
  return isOneOf(id, LUMARO_DISTRIBUTIONS);
}

export function homeFolder(env: NodeJS.ProcessEnv = process.env): string {
  return resolve(env.USERPROFILE?.trim() || env.HOME?.trim() || homedir());
}

function distributionIdIn(read: () => string): string | null {
  try {
    return JSON.parse(read()).distributionId.trim().toLowerCase() || null;
  } catch {
    return null;
  }
}

export function readDeploymentDistributionId(env: NodeJS.ProcessEnv = process.env): string | null {
  const path = join(homeFolder(env), ".lumaro", "distribution.json");
  return distributionIdIn(() =>
    statSync(path).size > DISTRIBUTION_PROFILE_MAX_BYTES ? "" : readFileSync(path, "utf8").replace(/^\uFEFF/, ""),
  );
}

export function readPackagedDistributionId(markerPath = PACKAGED_DISTRIBUTION_MARKER): string | null {
  return distributionIdIn(() => readFileSync(markerPath, "utf8"));
}

export function resolveLumaroUserDataRoot(
  env: NodeJS.ProcessEnv = process.env,
  packagedDistributionId = readPackagedDistributionId(),
): string {
  const chosen = env.LUMARO_USER_DATA_ROOT?.trim();
  if (chosen) return resolve(chosen);
  if (isCarrierId(packagedDistributionId) || isCarrierId(readDeploymentDistributionId(env))) {
    return join(homeFolder(env), ".lumaro");
  }
  return resolve(env.QUORVEL_DATA_DIR?.trim() || join(homeFolder(env), ".quorvel"));
}

/** A package for a carrier always uses that carrier's edition, whatever the deployment profile says. */
export function editionId(env: NodeJS.ProcessEnv, packagedDistributionId: string | null): string | null {
  return isCarrierId(packagedDistributionId) ? packagedDistributionId : readDeploymentDistributionId(env);
}

/** Creates the data root, and sets it and the edition in the environment that child processes inherit. */
export function configureLumaroUserDataRoot(
  env: NodeJS.ProcessEnv = process.env,
  packagedDistributionId = readPackagedDistributionId(),
): string {
  const root = resolveLumaroUserDataRoot(env, packagedDistributionId);
  mkdirSync(root, { recursive: true, mode: 0o700 });
  env.LUMARO_USER_DATA_ROOT = root;
  env.QUORVEL_DATA_DIR = root;
  const edition = editionId(env, packagedDistributionId);
  if (isCarrierId(edition)) env.QUORVEL_DISTRIBUTION_ID = edition;
  else if (edition === "default" || packagedDistributionId === "default") delete env.QUORVEL_DISTRIBUTION_ID;
  return root;
}
