import { expect, test } from "vitest";
import { testShell } from "./testing/test-shell.ts";

const HOUR_MS = 3_600_000;

test("at the limit, the unused surface that was shown the longest time ago is saved and closed", async () => {
  const { manager, open, clock } = testShell(7);
  const [sending, named, ofThread, busy, untitled, used, idle] = [
    await open(),
    await open(),
    await open(),
    await open(),
    await open(),
    await open(),
    await open({ dirty: true }),
  ];
  manager.reserveSending(sending.handle, "main", "send", true);
  manager.registerThread(ofThread.handle, "main", "t2");
  const owners = [
    { ownerKey: "a", threadId: "t1", surface: named.handle },
    { ownerKey: "b", threadId: "t2" },
  ];
  manager.updateTaskUsage({ generation: "g", revision: 5, owners });
  manager.updateTaskUsage({ generation: "g", revision: 4, owners: [] });
  busy.editor.activity = { ...busy.editor.activity, busy: true };
  untitled.editor.activity = { ...untitled.editor.activity, canAutoClose: false };
  used.editor.activity = { ...used.editor.activity, lastActivityAt: clock.now + 1 };

  const newcomers = [await open()];
  expect(idle.seen()).toMatchObject({ lifecycle: "disposed", reclaimed: true });
  expect([idle.editor.history, used.editor.history]).toEqual([["save", "destroyed"], []]);

  for (const { handle } of [used, ...newcomers]) manager.reserveSending(handle, "main", "send", true);
  await expect(open()).rejects.toMatchObject({ code: "LIMIT" });
  manager.updateTaskUsage({ generation: "restarted", revision: 1, owners: [] });
  await open();
  expect(named.seen()?.lifecycle).toBe("disposed");
});

test("a document that was just used is only closed after it has reported whether it has changes", async () => {
  const { host, open } = testShell(1);
  const { editor, seen } = await open();
  const { activity } = editor;
  editor.activity = { ...activity, busy: true, canAutoClose: false };
  await expect(open()).rejects.toMatchObject({ code: "LIMIT" });
  host.settleHostedEditor = async () => {
    editor.activity = activity;
  };
  await open();
  expect(seen()?.lifecycle).toBe("disposed");
});

test("a document that gets input during the close is closed at the second attempt", async () => {
  const { host, open, clock } = testShell(1);
  const { editor, seen } = await open();
  const flush = host.flushHostedEditor;
  host.flushHostedEditor = async (...call) => {
    host.flushHostedEditor = flush;
    editor.activity = { ...editor.activity, lastActivityAt: ++clock.now };
    return flush(...call);
  };
  await open();
  expect(seen()?.lifecycle).toBe("disposed");
});

test("changed documents aren't closed if they are only saved on request, or have their own windows", async () => {
  const asked = testShell(2, { savesWhenAsked: true });
  const [changed, saved] = [await asked.open({ dirty: true }), await asked.open()];
  changed.editor.emit({ kind: "display-changed", display: changed.editor.snapshot.display });
  await asked.open({ dirty: true });
  expect([changed, saved].map(({ seen }) => seen()?.lifecycle)).toEqual(["inactive-hidden", "disposed"]);
  expect(changed.editor.history).toEqual([]);

  const windows = testShell(1, { savesWhenAsked: true, hasOwnWindows: true });
  const { seen } = await windows.open();
  await expect(windows.open()).rejects.toMatchObject({ code: "LIMIT" });
  windows.clock.now += HOUR_MS;
  await windows.manager.reclaimIdleSurfaces();
  expect(seen()?.lifecycle).toBe("active-visible");
});

test("saved documents that are hidden are closed some time after their last use or the end of their protection", async () => {
  const { manager, open, clock } = testShell();
  const decks = [await open(), await open(), await open(), await open(), await open()] as const;
  const lifecycles = () => decks.map(({ seen }) => seen()?.lifecycle);
  const [, , , { editor: unsaved }] = decks;
  unsaved.dirty = true;
  unsaved.emit({ kind: "display-changed", display: unsaved.snapshot.display });
  manager.reserveSending(decks[2].handle, "main", "send", true);
  await manager.reclaimIdleSurfaces();
  expect(lifecycles()).not.toContain("disposed");
  clock.now += HOUR_MS;
  manager.reserveSending(decks[2].handle, "main", "send", false);
  await manager.reclaimIdleSurfaces();
  expect(lifecycles()).toEqual(["disposed", "disposed", "inactive-hidden", "inactive-hidden", "active-visible"]);
});

type Shell = ReturnType<typeof testShell>;
const fails = () => Promise.reject(new Error("no"));

test.each<[string, (shell: Shell) => void, string, boolean]>([
  [
    "key presses during each flush",
    ({ host, made: [editor], clock }) => {
      host.flushHostedEditor = async () => {
        if (editor) editor.activity = { ...editor.activity, lastActivityAt: ++clock.now };
        return { kind: "flushed" };
      };
    },
    "active-visible",
    true,
  ],
  ["a failed save", ({ host }) => Object.assign(host, { resolveClose: fails }), "active-visible", true],
  [
    "a close that cannot be called off",
    ({ host }) => Object.assign(host, { resolveClose: fails, cancelClose: fails }),
    "close-pending",
    false,
  ],
])("closing an unused document is cancelled after %s", async (_, script, lifecycle, visible) => {
  const shell = testShell(1);
  const { editor, seen } = await shell.open({ dirty: true });
  script(shell);
  await expect(shell.open()).rejects.toMatchObject({ code: "LIMIT" });
  expect(seen()?.lifecycle).toBe(lifecycle);
  expect(editor).toMatchObject({ visible, reclaiming: false });
  expect(editor.history).not.toContain("destroyed");
});
