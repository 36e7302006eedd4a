/** The loopback server through which agents read and change the workbooks that are open. See README.md. */
export type { OpenWorkbookInfo, SeenWorkbook, XlsxAgentIdentity, XlsxMcpHost } from "./host.ts";
export { startRelayXlsxMcp, type XlsxMcpServer, type XlsxMcpServerOptions } from "./server.ts";
