import { expect, test } from "vitest";
import { deferred } from "../../../shared/index.ts";
import { notesDraft } from "./draft.ts";

/** A document whose notes take a while to load, and the field in which the person types. */
function slowNotes(text: string) {
  const loading = deferred<void>();
  const rig = { stored: text, shown: undefined as string | undefined };
  const draft = notesDraft({
    read: () => loading.promise.then(() => rig.stored),
    write: async (stored) => Object.assign(rig, { stored }),
    show: (shown) => Object.assign(rig, { shown }),
  });
  return { rig, draft, loading };
}

test.each(["", "Stored"])(
  "text that is typed before the notes %j have loaded is added below them, also if the field is closed",
  async (text) => {
    const { rig, draft, loading } = slowNotes(text);
    draft.type("Typed");
    const commits = [draft.commit(), draft.commit()];
    draft.type("Typed on");
    loading.resolve();
    await Promise.all(commits);
    expect(rig.stored).toBe(text ? "Stored\nTyped on" : "Typed on");
  },
);

test("notes that are loaded during an input method's composition wait for its end, and nothing is stored twice", async () => {
  const { rig, draft, loading } = slowNotes("Stored");
  loading.resolve();
  draft.compose(true);
  draft.type("ni");
  draft.load({ askedAt: 0, text: "Stored" });
  await draft.commit();
  draft.load({ askedAt: Infinity, text: rig.stored });
  expect(rig).toEqual({ stored: "Stored\nni", shown: undefined });
  draft.type("你");
  draft.compose(false);
  await draft.commit();
  expect(rig).toEqual({ stored: "Stored\n你", shown: "Stored\n你" });
});
