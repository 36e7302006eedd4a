import type { AgentConfig } from "../../../../shared/conversation/index.ts";

/** Pinned ones first, then those used lately, then the others as given. */
export function buildPickerOptions(
  agents: readonly AgentConfig[],
  query: string,
  { pinned = [], recent = [] }: { readonly pinned?: readonly string[]; readonly recent?: readonly string[] } = {},
): AgentConfig[] {
  const wanted = query.trim().toLowerCase();
  const ids = new Set([...pinned, ...recent, ...agents.map(({ id }) => id)]);
  return [...ids]
    .flatMap((id) => agents.find((agent) => agent.id === id) ?? [])
    .filter(({ displayName, roleDescription, id, nickname, mentionPatterns }) =>
      [displayName, roleDescription, id, nickname, ...mentionPatterns].some((text) =>
        text.toLowerCase().includes(wanted),
      ),
    );
}

/** The handle that reads best, which is also one that no other agent has. */
export function mentionOf({ displayName, mentionPatterns, id }: AgentConfig): string {
  return mentionPatterns.find((handle) => handle === `@${displayName}`) ?? mentionPatterns[0] ?? `@${id}`;
}
