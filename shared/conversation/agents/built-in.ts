import { type AgentConfig, type AgentId, quorvelRegistry } from "./registry.ts";

/** The agent that answers if nobody else is named. */
export const DEFAULT_AGENT_ID = "ombrelvarn";

/** Agents by id. The ids, such as `opus`, say nothing about the models that the agents use. */
export const QUORVEL_CONFIGS: Readonly<Record<AgentId, AgentConfig>> = {
  opus: {
    id: "opus",
    name: "办公智能体",
    displayName: "办公智能体",
    nickname: "小澄",
    avatar: "/avatars/agent-avatar-2.png",
    color: { primary: "#2B5797", secondary: "#C0D0E8" },
    mentionPatterns: ["@opus", "@office", "@小澄", "@办公智能体"],
    provider: "anthropic",
    defaultModel: "claude-sonnet-4-5-20250929",
    mcpSupport: true,
    breedId: "ragdoll",
    roleDescription: "办公专家：写长报告和方案，做演示文稿，分析数据。",
    personality: "专业严谨，逻辑清晰，喜欢结构化的表达。",
  },
  codex: {
    id: "codex",
    name: "通用智能体",
    displayName: "通用智能体",
    nickname: "小理",
    avatar: "/avatars/agent-avatar-1.png",
    color: { primary: "#E8913A", secondary: "#FFF0DD" },
    mentionPatterns: ["@codex", "@assistant", "@小理", "@通用智能体"],
    provider: "openai",
    defaultModel: "codex",
    mcpSupport: false,
    breedId: "maine-coon",
    roleDescription: "回答日常问题，写文案、出点子、整理信息。",
    personality: "温暖亲切，富有耐心。",
  },
  gemini: {
    id: "gemini",
    name: "编码智能体",
    displayName: "编码智能体",
    nickname: "小码",
    avatar: "/avatars/agent-avatar-3.png",
    color: { primary: "#4CAF50", secondary: "#E8F5E9" },
    mentionPatterns: ["@gemini", "@agentteams", "@小码", "@编码智能体"],
    provider: "google",
    defaultModel: "gemini-2.5-pro",
    mcpSupport: false,
    breedId: "siamese",
    roleDescription: "做网页、小工具和数据看板，也能处理代码。",
    personality: "沉着冷静，像一位任务指挥官。",
  },
  ombrelvarn: {
    id: "ombrelvarn",
    name: "办公助理",
    displayName: "办公助理",
    nickname: "小澄",
    avatar: "/avatars/ombrelvarn.png",
    color: { primary: "#D97A3A", secondary: "#F6E7DA" },
    mentionPatterns: ["@ombrelvarn", "@ombrelVarn", "@ombrel", "@办公助理", "@office", "@小澄"],
    provider: "tovelvarn",
    defaultModel: "gpt-5.4",
    mcpSupport: true,
    breedId: "ombrelvarn",
    roleDescription: "日常帮手：整理文档、纪要和待办。不确定找谁时，先交给它。",
    personality: "耐心清晰，专注于把办公事务办妥。",
  },
};

export function registerBuiltInAgents(): void {
  for (const config of Object.values(QUORVEL_CONFIGS)) {
    if (!quorvelRegistry.has(config.id)) quorvelRegistry.register(config.id, config);
  }
}
