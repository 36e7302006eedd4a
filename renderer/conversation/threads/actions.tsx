/** The actions on threads. Each reports its own failure. */
import { useState } from "react";
import { THREAD_TITLE_MAX_LENGTH, type Thread, type ThreadChange } from "../../../shared/conversation/index.ts";
import { Button, confirm, Dialog, Field, type MenuEntry, showDialog, TextInput, toast } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { navigateTo, openThreadId, PATHS, threadPath } from "../base/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { startSharing } from "../picked-messages/index.ts";
import { openBeside, shownThreadIds } from "./split-view.ts";
import { t } from "./texts.ts";
import { changeThread, findThread, keepAnswer, updateThread, useThreadList } from "./thread-list.ts";
import { threadTitle } from "./title.ts";

/** Carries out an action on each thread, and returns the ids for which that has worked. */
async function forEach(ids: readonly string[], act: (id: string) => Promise<unknown>): Promise<string[]> {
  const outcomes = await Promise.allSettled(ids.map(act));
  const failure = outcomes.find((outcome) => outcome.status === "rejected");
  if (failure) reportErrorToast(failure.reason, { fallbackTitle: t.actionFailed() });
  return ids.filter((_, index) => outcomes[index]?.status === "fulfilled");
}

function changeAll(ids: readonly string[], change: ThreadChange): Promise<string[]> {
  return forEach(ids, (id) => changeThread(id, change));
}

function restoreAll(ids: readonly string[]): Promise<string[]> {
  return forEach(ids, (id) => keepAnswer(callBackend("restoreThread", { params: { id } })));
}

function leave(ids: readonly string[]): void {
  if (ids.includes(openThreadId() ?? "")) navigateTo(PATHS.home);
}

let stopWatching = () => {};

/** Offers to take a change of threads back, as long as all of them exist. */
function offerUndo(message: string, ids: readonly string[], undo: () => unknown): void {
  const close = toast(message, { tone: "success", action: { label: t.undo(), run: undo } });
  stopWatching();
  stopWatching = useThreadList.subscribe(({ threads }) => {
    if (ids.every((id) => threads.has(id))) return;
    stopWatching();
    close();
  });
}

async function renameThread(thread: Thread): Promise<void> {
  const before = threadTitle(thread);
  const title = await showDialog<string | undefined>((close) => <RenameDialog title={before} close={close} />);
  if (title && title !== before) await changeAll([thread.id], { title });
}

export async function archiveThreads(ids: readonly string[], archived = true): Promise<void> {
  const done = await changeAll(ids, { archived });
  if (!archived || done.length === 0) return;
  leave(done);
  offerUndo(t.archived({ n: done.length }), done, () => changeAll(done, { archived: false }));
}

/** Moves threads to the trash. It asks only if that would stop a running reply, because this can't be undone. */
export async function deleteThreads(ids: readonly string[]): Promise<void> {
  const question = {
    title: t.deleteRunningTitle(),
    message: t.deleteRunning(),
    confirmLabel: t.delete(),
    danger: true,
  };
  if (ids.some((id) => findThread(id)?.runStatus === "running") && !(await confirm(question))) return;
  const done = await forEach(ids, (id) => keepAnswer(callBackend("deleteThread", { params: { id } })));
  if (done.length === 0) return;
  leave(done);
  offerUndo(t.deleted({ n: done.length }), done, () => restoreAll(done));
}

export async function restoreThread(id: string): Promise<void> {
  await restoreAll([id]);
}

/** Says what is kept. Nothing leads to the reports of a thread that is gone, so this is the last way to them. */
function PurgeMessage({ ids: [id, ...others] }: { readonly ids: readonly string[] }) {
  const path = others.length === 0 && findThread(id)?.projectPath;
  const open = (path: string) =>
    callBackend("openLocal", { body: { path, projectPath: path } }).catch((error) => reportErrorToast(error));
  return (
    <>
      {t.purgeMessage()}
      {path && (
        <Button variant="link" onClick={() => open(path)}>
          {t.openFolder()}
        </Button>
      )}
    </>
  );
}

export async function purgeThreads(ids: readonly string[]): Promise<void> {
  const title = t.purgeTitle({ n: ids.length });
  const message = <PurgeMessage ids={ids} />;
  if (!(await confirm({ title, message, confirmLabel: t.purge(), danger: true }))) return;
  const done = await forEach(ids, (id) => callBackend("purgeThread", { params: { id } }));
  for (const id of done) updateThread(id, undefined);
  leave(done);
}

export function threadMenu(thread: Thread): MenuEntry<unknown>[] {
  const { id, pinned, favorited, archived } = thread;
  if (thread.deletedAt !== undefined) {
    return [
      { id: "thread.restore", label: t.restore, icon: "reset", run: () => restoreThread(id) },
      { id: "thread.purge", label: t.purge, icon: "delete", danger: true, run: () => purgeThreads([id]) },
    ];
  }
  return [
    {
      id: "thread.beside",
      label: t.openBeside,
      icon: "columns",
      enabled: () => openThreadId() !== undefined && !shownThreadIds().includes(id),
      run: () => openBeside(id),
    },
    { id: "thread.rename", label: t.rename, icon: "edit", run: () => renameThread(thread) },
    {
      id: "thread.pin",
      label: pinned ? t.unpin : t.pin,
      icon: pinned ? "unpin" : "pin",
      run: () => changeAll([id], { pinned: !pinned }),
    },
    {
      id: "thread.favorite",
      label: favorited ? t.unfavorite : t.favorite,
      icon: "star",
      run: () => changeAll([id], { favorited: !favorited }),
    },
    {
      id: "thread.archive",
      label: archived ? t.unarchive : t.archive,
      icon: "archive",
      run: () => archiveThreads([id], !archived),
    },
    {
      id: "thread.export",
      label: t.export,
      icon: "export",
      run: () => {
        navigateTo(threadPath(id));
        startSharing(id, "all");
      },
    },
    "separator",
    { id: "thread.delete", label: t.delete, icon: "delete", danger: true, run: () => deleteThreads([id]) },
  ];
}

function RenameDialog(props: { readonly title: string; readonly close: (title: string | undefined) => void }) {
  const [title, setTitle] = useState(props.title);
  return (
    <Dialog
      title={t.renameTitle()}
      submitDisabled={!title.trim()}
      onClose={() => props.close(undefined)}
      onSubmit={() => props.close(title.trim())}
    >
      <Field label={t.name()}>
        <TextInput
          value={title}
          maxLength={THREAD_TITLE_MAX_LENGTH}
          onValueChange={setTitle}
          onFocus={(event) => event.target.select()}
        />
      </Field>
    </Dialog>
  );
}
