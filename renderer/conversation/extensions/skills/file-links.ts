/** Where a link in one of a skill's documents leads. */
import type { SkillFileNode } from "../../../../shared/conversation/index.ts";

type SkillFile = Extract<SkillFileNode, { type: "file" }>;

/** In the order in which the tree shows them. */
export function filesOf(tree: readonly SkillFileNode[]): SkillFile[] {
  return tree.flatMap((node) => (node.type === "file" ? [node] : filesOf(node.children)));
}

/** The path of the file, or else nothing. */
export function resolveSkillFileLink(tree: readonly SkillFileNode[], link: string): string | undefined {
  const path = link.trim().replaceAll("\\", "/");
  const files = filesOf(tree);
  const named = (name: string) => files.find((file) => file.name.toLowerCase() === name.toLowerCase())?.path;
  // The skill's own lies at its root, whatever its folders hold.
  const ownChangelog = () => files.find((file) => file.path.toLowerCase() === "changelog.md")?.path;
  const changelog = /(^|\/)changelog\.md$/i.test(path) ? ownChangelog() : undefined;
  const lastPart = path.split("/").findLast(Boolean);
  return changelog ?? files.find((file) => file.path === path)?.path ?? (lastPart && named(lastPart));
}
