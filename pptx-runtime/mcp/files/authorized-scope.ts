/** Checks which local files an invocation can use. All paths are canonical, so the target of a link counts. */
import { liesIn } from "../../../machine/index.ts";

interface PathPolicy {
  /** "allow" permits only paths under the roots, and "deny" all others, even outside of the workspace. */
  readonly mode: "allow" | "deny";
  readonly roots: readonly string[];
}

export interface FileScope {
  readonly workspaceRoot: string;
  readonly pathPolicy?: PathPolicy;
}

export function withinAuthorizedScope({ workspaceRoot, pathPolicy }: FileScope, path: string): boolean {
  if (!pathPolicy) return liesIn(workspaceRoot, path);
  return pathPolicy.roots.some((root) => liesIn(root, path)) === (pathPolicy.mode === "allow");
}

export function outputScopeError({ workspaceRoot, pathPolicy }: FileScope): Error {
  const roots = pathPolicy?.roots.join(", ");
  const excluded = pathPolicy ? ` (excluding ${roots})` : "";
  const scope = pathPolicy?.mode === "allow" ? roots : workspaceRoot + excluded;
  return new Error(`Output copy is outside the authorized filesystem scope: ${scope}. 请把输出放到该范围内。`);
}
