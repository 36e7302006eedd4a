import { randomUUID } from "node:crypto";
import { mkdirSync } from "node:fs";
import { Store } from "../../backend/store/store.ts";
import { saveMessage } from "../../backend/threads/messages.ts";
import { type ChatMessage, DEFAULT_AGENT_ID, type Thread } from "../../shared/conversation/index.ts";
import type { Home } from "../driver/index.ts";

/**
 * Stores a long thread before the program is started. Its messages have different heights, and begin with "问题 N。" and
 * "回答 N。", counted from 1.
 */
export async function storeLongThread(home: Home, title: string, length: number): Promise<void> {
  const id = randomUUID();
  const thread: Omit<Thread, "projectPath"> = {
    id,
    title,
    titleSource: "user",
    participants: [DEFAULT_AGENT_ID],
    preferredAgentIds: [],
    createdAt: Date.now(),
    lastActiveAt: Date.now(),
    pinned: false,
    favorited: false,
    archived: false,
    unreadCount: 0,
    runStatus: "idle",
  };
  mkdirSync(home.path(`.quorvel/projects/${id}`), { recursive: true });
  const store = await Store.open(home.path(".quorvel/backend"));
  store.transaction(() => {
    store.run("INSERT INTO threads (id, record) VALUES (?, ?)", id, JSON.stringify(thread));
    for (let index = 0; index < length; index++) saveMessage(store, id, messageAt(index));
  });
  await store.close();
}

function messageAt(index: number): ChatMessage {
  const [id, timestamp, turn] = [randomUUID(), Date.now(), Math.floor(index / 2) + 1];
  if (index % 2 === 0) return { id, timestamp, type: "user", content: `问题 ${turn}。` };
  const content = `回答 ${turn}。\n\n${"- **要点**：本周进展顺利。\n".repeat(turn % 5)}`;
  return { id, timestamp, type: "assistant", agentId: DEFAULT_AGENT_ID, content };
}
