/** The tools by which agents read and change the workbook of a view. */
export { followTyping } from "./beside-typing.ts";
export { connectAgents } from "./connection/connect-agents.ts";
