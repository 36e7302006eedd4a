import manifest from "../../../package.json" with { type: "json" };
import { compareVersionNumbers } from "../../../shared/index.ts";

export const BUILD_VERSION = manifest.version;

function pieces(version: string): number[] {
  return version
    .replace(/^\D*/, "")
    .split(/[.+_-]/)
    .map((piece) => Number.parseInt(piece, 10) || 0);
}

export function compareVersions(a: string, b: string): number {
  return compareVersionNumbers(pieces(a), pieces(b));
}
