import type { AgentSkill } from "./contract.ts";

/** Combines several skills. Their tools are requested again each time, since they depend on the editor's state. */
export function composeSkills(id: string, intro: string, skills: readonly AgentSkill[]): AgentSkill {
  return {
    id,
    get systemPrompt() {
      return paragraphs([intro, ...skills.map((skill) => skill.systemPrompt)]);
    },
    get tools() {
      const tools = skills.flatMap((skill) => skill.tools);
      const names = tools.map(({ name }) => name);
      const repeated = names.find((name, index) => names.indexOf(name) < index);
      if (repeated !== undefined) throw new Error(`duplicate tool name: ${repeated}`);
      return tools;
    },
    buildContext: () => paragraphs(skills.map((skill) => skill.buildContext?.() ?? "")),
    beforeRequest() {
      for (const skill of skills) skill.beforeRequest?.();
    },
    executeTool(call, signal, maxBytes) {
      const owner = skills.find((skill) => skill.tools.some(({ name }) => name === call.name));
      if (!owner) return { output: `Unknown tool: ${call.name}`, isError: true, summary: call.name };
      return owner.executeTool(call, signal, maxBytes);
    },
    verifyResponse(text, executed) {
      for (const skill of skills) {
        const correction = skill.verifyResponse?.(text, executed);
        if (correction) return correction;
      }
      return undefined;
    },
  };
}

function paragraphs(texts: readonly string[]): string {
  return texts.filter(Boolean).join("\n\n");
}
