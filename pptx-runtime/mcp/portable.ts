/** The constants that clients of the server need. */
export const LIVE_MCP_PROCESS_TOKEN_HEADER = "x-quorvel-pptx-process-token";
export const LIVE_MCP_CAPABILITY_HEADER = "x-quorvel-pptx-capability";
