import { Fragment, type ReactNode } from "react";
import { create } from "zustand";
import { Dialog } from "./dialog.tsx";

interface Shown {
  readonly id: number;
  readonly draw: () => ReactNode;
}

const useShown = create<readonly Shown[]>(() => []);
let lastId = 0;

/** Shows a dialog from outside React, as a command does. Settles with what `close` is given. */
export function showDialog<Result = void>(draw: (close: (result: Result) => void) => ReactNode): Promise<Result> {
  return new Promise((resolve) => {
    const id = ++lastId;
    function close(result: Result) {
      useShown.setState((shown) => shown.filter((dialog) => dialog.id !== id), true);
      resolve(result);
    }
    useShown.setState((shown) => [...shown, { id, draw: () => draw(close) }], true);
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

export function DialogHost() {
  return useShown().map(({ id, draw }) => <Fragment key={id}>{draw()}</Fragment>);
}
