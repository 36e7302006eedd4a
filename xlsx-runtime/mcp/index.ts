/** The local server with which agents read and change open workbooks. See README.md. */
export type { OpenWorkbookInfo, SeenWorkbook, XlsxAgentIdentity, XlsxMcpHost } from "./host.ts";
export { startRelayXlsxMcp, type XlsxMcpServer } from "./server.ts";
