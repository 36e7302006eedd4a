/** Decides which threads the sidebar lists, and in which group. */
import type { Thread } from "../../../shared/conversation/index.ts";

export const GROUP_KEYS = ["pinned", "today", "yesterday", "week", "month", "earlier", "archive"] as const;
export type GroupKey = (typeof GROUP_KEYS)[number];

export const FILTERS = {
  all: () => true,
  favorites: (thread) => thread.favorited,
  unread: (thread) => thread.unreadCount > 0,
  running: (thread) => thread.runStatus === "running",
} as const satisfies Record<string, (thread: Thread) => boolean>;
export type Filter = keyof typeof FILTERS;

export interface ThreadGroup {
  readonly key: GroupKey;
  readonly threads: readonly Thread[];
}

export interface Narrowing {
  readonly filter: Filter;
  readonly query: string;
  /** The ids of threads in whose messages the backend has found the query. */
  readonly found?: Pick<ReadonlySet<string>, "has">;
}

/** The periods of the groups, in days before today's midnight. */
const PERIODS = [
  ["today", 0],
  ["yesterday", 1],
  ["week", 6],
  ["month", 29],
] as const;

/** Filters and groups the threads, the latest first. Archived threads are found only by a search. */
export function groupThreads(all: Iterable<Thread>, { filter, query, found }: Narrowing, today: Date): ThreadGroup[] {
  const words = query.trim().toLowerCase();
  const matches = ({ id, title, archived }: Thread) =>
    words ? title.toLowerCase().includes(words) || found?.has(id) : !archived;
  const starts = PERIODS.map(([key, days]) => {
    return { key, start: new Date(today.getFullYear(), today.getMonth(), today.getDate() - days).getTime() };
  });
  function keyOf({ archived, pinned, lastActiveAt }: Thread): GroupKey {
    if (archived) return "archive";
    return pinned ? "pinned" : (starts.find(({ start }) => lastActiveAt >= start)?.key ?? "earlier");
  }
  const listed = [...all]
    .filter((thread) => thread.deletedAt === undefined && FILTERS[filter](thread) && matches(thread))
    .sort((a, b) => b.lastActiveAt - a.lastActiveAt);
  return GROUP_KEYS.map((key) => ({ key, threads: listed.filter((thread) => keyOf(thread) === key) })).filter(
    ({ threads }) => threads.length > 0,
  );
}
