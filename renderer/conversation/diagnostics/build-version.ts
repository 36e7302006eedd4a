import manifest from "../../../package.json" with { type: "json" };

export const BUILD_VERSION = manifest.version;

function pieces(version: string): number[] {
  return version
    .replace(/^\D*/, "")
    .split(/[.+_-]/)
    .map((piece) => Number.parseInt(piece, 10) || 0);
}

export function compareVersions(a: string, b: string): number {
  const [left, right] = [pieces(a), pieces(b)];
  for (let index = 0; index < Math.max(left.length, right.length); index++) {
    const difference = (left[index] ?? 0) - (right[index] ?? 0);
    if (difference !== 0) return Math.sign(difference);
  }
  return 0;
}
