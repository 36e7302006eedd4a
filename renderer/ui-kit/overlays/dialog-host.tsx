import type { ReactNode } from "react";
import { create } from "zustand";
import { ErrorBoundary } from "../layout/error-boundary.tsx";
import { t } from "../texts.ts";
import { Dialog, LeavingQuestion } from "./dialog.tsx";
import { toast } from "./toast.tsx";

interface Shown {
  readonly id: number;
  readonly draw: () => ReactNode;
  readonly fail: (error: unknown) => void;
}

const useShown = create<readonly Shown[]>(() => []);
let lastId = 0;

/**
 * Shows a dialog from code outside of React. The result is the value with which `close` is called. Rejects if the
 * dialog fails.
 */
export function showDialog<Result = void>(draw: (close: (result: Result) => void) => ReactNode): Promise<Result> {
  return new Promise((resolve, fail) => {
    const id = ++lastId;
    function close(result: Result) {
      useShown.setState((shown) => shown.filter((dialog) => dialog.id !== id), true);
      resolve(result);
    }
    useShown.setState((shown) => [...shown, { id, draw: () => draw(close), fail }], true);
  });
}

interface Question {
  readonly title: string;
  readonly message?: ReactNode;
  readonly confirmLabel?: string;
  readonly cancelLabel?: string;
  readonly danger?: boolean;
}

export function confirm({ message, confirmLabel, ...rest }: Question): Promise<boolean> {
  return showDialog<boolean>((close) => (
    <Dialog
      role="alertdialog"
      width={400}
      description={message}
      submitLabel={confirmLabel}
      onClose={() => close(false)}
      onSubmit={() => close(true)}
      {...rest}
    />
  ));
}

/** Asks whether the entered values should be discarded. */
export function confirmLeaving(): Promise<boolean> {
  return showDialog<boolean>((close) => <LeavingQuestion onLeave={() => close(true)} onStay={() => close(false)} />);
}

/** An error in a dialog closes all open ones, without affecting the page behind them. */
function endAll(error: unknown): void {
  const failed = useShown.getState();
  useShown.setState([], true);
  for (const { fail } of failed) fail(error);
  toast(t.dialogFailed(), { tone: "error" });
}

function Drawn({ draw }: Pick<Shown, "draw">) {
  return draw();
}

export function DialogHost() {
  const shown = useShown();
  return (
    <ErrorBoundary logAs="A dialog failed" resetKey={shown} fallback={null} onFailure={endAll}>
      {shown.map(({ id, draw }) => (
        <Drawn key={id} draw={draw} />
      ))}
    </ErrorBoundary>
  );
}
