/**
 * A cell that people leave is checked before the grid goes on to the next one. A rule with a formula takes a while for
 * that, in which the grid would put what is typed next into the same cell, or nowhere.
 */
import { SheetInterceptorService } from "@univerjs/sheets";
import { IDialogService } from "@univerjs/ui";
import { ReplaySubject } from "rxjs";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../grid/index.ts";
import { comesTrue, dropHeldKeys, holdKeys, releaseKeys } from "./held-keys.ts";

const DIALOG = "[role=dialog], [role=alertdialog]";

export function holdKeysDuringChecks({ univer }: GridRuntime): Disposer {
  const checks = univer.__getInjector().get(SheetInterceptorService);
  return inReverse([
    wrapMethod(checks, "onValidateCell", (check) => (...cell) => {
      holdKeys();
      const answer = Promise.resolve(check(...cell)).then((isRight) => isRight !== false);
      void answer
        .catch(() => true)
        .then(async (isRight) => {
          // The grid says what is wrong. What was typed meanwhile would land in the cell that is asked about.
          if (!isRight) await comesTrue(() => document.activeElement?.closest(DIALOG) != null, "forDialog");
          if (!isRight) dropHeldKeys();
          await releaseKeys();
        });
      return answer;
    }),
    keepDialogs(univer),
  ]);
}

/** A dialog that is opened before its place on the page is drawn would never be seen. */
function keepDialogs(univer: GridRuntime["univer"]): Disposer {
  const dialogs = univer.__getInjector().get(IDialogService);
  const latest = new ReplaySubject<Parameters<typeof dialogs.open>[0][]>(1);
  const subscription = dialogs.getDialogs$().subscribe(latest);
  const restore = wrapMethod(dialogs, "getDialogs$", () => () => latest);
  return () => {
    restore();
    subscription.unsubscribe();
  };
}
