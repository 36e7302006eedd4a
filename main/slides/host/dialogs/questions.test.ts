import type { MessageBoxOptions } from "@quorvel/desktop";
import { expect, test } from "vitest";
import { deferred } from "../../../../shared/index.ts";
import type { SlidesHost } from "../state/host.ts";
import { ask, busyQuestion } from "./questions.ts";

/** A message box that nobody answers. It closes when its signal fires. */
function unansweredBox() {
  const box = { isOpen: true };
  const showMessageBox = ({ signal, cancelButton = 0 }: MessageBoxOptions) =>
    new Promise((resolve) => {
      signal?.addEventListener("abort", () => {
        box.isOpen = false;
        resolve({ button: cancelButton, checked: false });
      });
    });
  return { box, host: { dialogs: { showMessageBox } } as unknown as SlidesHost };
}

test("the question about running work is closed when the work has ended, and the requested action continues", async () => {
  const works = [deferred(), deferred()];
  const { box, host } = unansweredBox();
  const operations = works.map(({ promise }, at) => ({ operationId: `${at}`, cancellable: at > 0, done: promise }));
  const answer = ask(host, busyQuestion("quit", operations));
  works[1]?.resolve();
  await new Promise(setImmediate);
  expect(box.isOpen).toBe(true);
  works[0]?.resolve();
  expect(await answer).toMatchObject({ kind: "wait" });
  expect(box.isOpen).toBe(false);
});
