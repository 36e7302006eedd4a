import { AGENT_TOOLS, TOOLS_ELSEWHERE } from "../../../../shared/agent-tools/index.ts";
import { type IconName, inLanguage } from "../../../ui-kit/index.ts";

const TOOLS: ReadonlyMap<string, { label: readonly [zh: string, en: string]; icon: IconName }> = new Map(
  Object.entries({ ...TOOLS_ELSEWHERE, ...AGENT_TOOLS }),
);

/**
 * A tool's name and icon. Connectors' tools bring a title, except in old replies, and unknown tools keep their
 * technical name.
 */
export function describeTool(tool: string, title?: string): { name: string; icon: IconName } {
  const [, service, name] = /^(.+?)__(.+)$/.exec(tool) ?? [];
  if (service) return { name: title ?? `${service} · ${name}`, icon: "plug" };
  const { label, icon } = TOOLS.get(tool) ?? { icon: "tool" };
  return { name: label ? inLanguage(label) : tool, icon };
}
