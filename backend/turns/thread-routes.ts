import { type Handlers, refuse } from "../base/index.ts";
import {
  allThreads,
  byThePerson,
  changeThread,
  createThread,
  messagePage,
  passagesContaining,
  purgeThread,
  threadById,
} from "../threads/index.ts";
import { enterWorkspace } from "../workspaces/index.ts";
import { withdrawScheduled } from "./queue.ts";

export const THREAD_ROUTES = {
  listThreads(backend, { query }) {
    const threads = allThreads(backend).filter(
      ({ deletedAt }) => (deletedAt !== undefined) === (query.deleted === "true"),
    );
    const search = query.search?.trim().toLowerCase();
    if (!search) return { threads };
    const passages = passagesContaining(backend.store, search);
    const found = threads.filter(({ id, title }) => passages.has(id) || title.toLowerCase().includes(search));
    const listed = new Set(found.map(({ id }) => id));
    const saying = [...passages].filter(([id]) => listed.has(id));
    return { threads: found, saying: saying.map(([threadId, passage]) => ({ threadId, passage })) };
  },
  async createThread(backend, { body: { workspaceId, ...change } }) {
    return createThread(backend, change, workspaceId && (await enterWorkspace(backend, workspaceId)));
  },
  getThread: (backend, { params }) => threadById(backend, params.id),
  changeThread: (backend, { params, body }) => changeThread(backend, params.id, byThePerson(body)),
  markThreadRead: (backend, { params }) => changeThread(backend, params.id, { unreadCount: 0 }),

  async deleteThread(backend, { params: { id } }) {
    changeThread(backend, id, { deletedAt: Date.now() });
    withdrawScheduled(backend, id);
    await backend.turns.get(id)?.stop();
    return threadById(backend, id);
  },
  restoreThread: (backend, { params }) => changeThread(backend, params.id, { deletedAt: undefined }),
  async purgeThread(backend, { params: { id } }) {
    if (threadById(backend, id).deletedAt === undefined) refuse("NOT_IN_TRASH");
    await backend.turns.get(id)?.stop();
    purgeThread(backend, id);
    return { ok: true };
  },

  listMessages(backend, { params, query }) {
    const { messages, hasMore } = messagePage(backend.store, threadById(backend, params.id).id, query);
    // The store's copy of a running reply may be a second old.
    const running = backend.turns.get(params.id)?.reply.message;
    return { messages: messages.map((message) => (message.id === running?.id ? running : message)), hasMore };
  },
} satisfies Partial<Handlers>;
