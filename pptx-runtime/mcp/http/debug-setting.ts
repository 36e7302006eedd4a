/** Whether the environment asks for the development mode. */
export function isExAgentDebugEnabled(env: NodeJS.ProcessEnv = process.env): boolean {
  const setting = env.EX_AGENT_DEBUG ?? env.QUORVEL_PPTX_MCP_DEBUG;
  return setting === "1" || setting === "true";
}
