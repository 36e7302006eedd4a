import type { ChatMessage, SocketEvent } from "../../../shared/conversation/index.ts";

/** The connectors with messages of their own, such as reports. All others forward what a person has written. */
const AUTOMATIC = ["github-review", "github-ci", "vote-result", "multi-mention-result", "system-command"];

/** Converts a message from a connector to one of the thread. */
export function relayedMessage({ message }: SocketEvent<"connector_message">): ChatMessage {
  const connector = message.source?.connector ?? "";
  return {
    ...message,
    type: AUTOMATIC.includes(connector) ? "system" : "user",
    origin: connector === "device-link" || connector === "addin" ? connector : "connector",
    content: message.content ?? "",
    timestamp: message.timestamp ?? Date.now(),
  };
}
