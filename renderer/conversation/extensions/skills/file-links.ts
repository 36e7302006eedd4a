/** Resolves links in the documents of a skill. */
import type { SkillFileNode } from "../../../../shared/conversation/index.ts";

type SkillFile = Extract<SkillFileNode, { type: "file" }>;

/** All files of the tree, in the order in which it shows them. */
export function filesOf(tree: readonly SkillFileNode[]): SkillFile[] {
  return tree.flatMap((node) => (node.type === "file" ? [node] : filesOf(node.children)));
}

/** The path of the linked file, or undefined if the skill doesn't have it. */
export function resolveSkillFileLink(tree: readonly SkillFileNode[], link: string): string | undefined {
  const path = link.trim().replaceAll("\\", "/");
  const files = filesOf(tree);
  const named = (name: string) => files.find((file) => file.name.toLowerCase() === name.toLowerCase())?.path;
  // The skill's own changelog is at its root. Its folders may contain others.
  const ownChangelog = () => files.find((file) => file.path.toLowerCase() === "changelog.md")?.path;
  const changelog = /(^|\/)changelog\.md$/i.test(path) ? ownChangelog() : undefined;
  const lastPart = path.split("/").findLast(Boolean);
  return changelog ?? files.find((file) => file.path === path)?.path ?? (lastPart && named(lastPart));
}
