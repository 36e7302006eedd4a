import { expect, test } from "vitest";
import type { Thread } from "../../../shared/conversation/index.ts";
import { groupThreads, type Narrowing } from "./thread-groups.ts";

const TODAY = new Date(2026, 2, 3, 0, 10);

function thread(title: string, lastActive: string, more: Partial<Thread> = {}): Thread {
  const lastActiveAt = new Date(`2026-${lastActive}`).getTime();
  const flags = { pinned: false, favorited: false, archived: false, unreadCount: 0, runStatus: "idle" } as const;
  const rest = { titleSource: "auto" as const, participants: [], preferredAgentIds: [], createdAt: 0, projectPath: "" };
  return { id: title, title, lastActiveAt, ...flags, ...rest, ...more };
}

const THREADS = [
  thread("Plan", "02-25T00:00", { unreadCount: 2 }),
  thread("late", "03-02T23:59"),
  thread("midnight", "03-03T00:00"),
  thread("now", "03-03T00:05"),
  thread("february", "02-24T23:59"),
  thread("january", "01-05T12:00"),
  thread("kept", "01-01T12:00", { pinned: true }),
  thread("old plan", "03-03T00:01", { archived: true, pinned: true }),
  thread("bad plan", "03-03T00:02", { deletedAt: 1, unreadCount: 1 }),
];

test.each<[Partial<Narrowing>, string]>([
  [{}, "pinned: kept | today: now,midnight | yesterday: late | week: Plan | month: february | earlier: january"],
  [{ query: " PLAN ", found: new Set(["late"]) }, "yesterday: late | week: Plan | archive: old plan"],
  [{ filter: "unread" }, "week: Plan"],
])("narrowed by %o", (narrowing, shown) => {
  const groups = groupThreads(THREADS, { filter: "all", query: "", ...narrowing }, TODAY);
  expect(groups.map(({ key, threads }) => `${key}: ${threads.map(({ title }) => title)}`).join(" | ")).toBe(shown);
});
