import { LEGACY_STATUS_MESSAGES, type McpConnector } from "../../../../shared/conversation/index.ts";

const HINTS: readonly (readonly [RegExp, string])[] = [
  [/身份认证|鉴权|授权|token|api[ _-]?key|凭证/i, "。请检查 API Key、Token 或授权状态，并确认已开通对应服务后重试。"],
  [/超时|timeout/i, "。请检查连接地址是否正确、网络是否可访问，以及 MCP 服务是否正在运行。"],
  [/协议|protocol/i, "。请确认连接地址指向 MCP 服务端点，并检查服务端是否兼容当前 MCP 协议。"],
  [/命令|command/i, "。请确认连接器命令已安装且可执行，并检查命令路径和启动参数。"],
];
const GENERAL = "。请检查 MCP 连接地址、网络访问和服务端状态；如需凭据，请确认凭据仍然有效。";

const worded = (message: string) => LEGACY_STATUS_MESSAGES[message] ?? message;

/** The backend's message about a failed connection, with advice on what to do. */
export function describeMcpConnectionFailure(message?: string | null): string {
  const said = message ? worded(message) : "未能与 MCP 服务建立连接";
  return said + (HINTS.find(([words]) => words.test(said))?.[1] ?? GENERAL);
}

/** The line in which a program that has ended says why, among stack traces and other output. */
const COMPLAINT = /^(?:npm )?\S*(?:error|exception)\b.*\S/im;

/**
 * A failure in one line: what a local program complained of, or else without its technical part, such as
 * `connect ECONNREFUSED`. A tooltip has all of it.
 */
export function shortFailure({ statusMessage, transport }: Pick<McpConnector, "statusMessage" | "transport">): string {
  const message = worded(statusMessage ?? "");
  const [sentence = "", ...details] = message.split("：");
  const told = details.join("：");
  // The protocol's own words say only that the program has ended.
  if (transport === "stdio" && told && !told.startsWith("MCP error"))
    return `${sentence}：${COMPLAINT.exec(told)?.[0] ?? told.split("\n").at(-1)}`;
  return message.replace(/：[^\p{Script=Han}]+$/u, "");
}
