import { Dialog as Base } from "@base-ui/react/dialog";
import { type ReactNode, type SubmitEvent, useCallback, useRef, useState } from "react";
import { classNames, type Styled } from "../class-names.ts";
import { Button } from "../controls/button.tsx";
import { captureOrigin, noteWayBack } from "../focus.ts";
import { Icon } from "../icons/icon.tsx";
import { t } from "../texts.ts";
import styles from "./dialog.module.css";
import { guardOverlay } from "./overlay-guard.ts";

interface DialogProps extends Styled {
  readonly title: string;
  readonly description?: ReactNode;
  readonly width?: number;
  /** Escape, Cancel and the cross. Without it, only the footer's buttons lead on. */
  readonly onClose?: () => void;
  /** Something was entered that would be lost. Escape and the cross then ask first; Cancel says it plainly enough. */
  readonly isChanged?: boolean;
  /** Enter and the primary button. */
  readonly onSubmit?: () => void;
  readonly submitLabel?: string;
  readonly cancelLabel?: string;
  readonly submitDisabled?: boolean;
  readonly busy?: boolean;
  readonly danger?: boolean;
  /** False where the keyboard stays outside of it. */
  readonly takesKeys?: boolean;
  /** Whether a click on the background closes the dialog. This is for simple choices, in which no input can be lost. */
  readonly closesOnBackdrop?: boolean;
  /** Buttons: before Cancel and OK where there is an `onSubmit`, else the only ones. */
  readonly footer?: ReactNode;
  readonly role?: "dialog" | "alertdialog";
  readonly children?: ReactNode;
}

interface LeavingQuestionProps {
  readonly onLeave: () => void;
  readonly onStay: () => void;
}

/** Asked wherever somebody leaves a form that they have filled in. */
export function LeavingQuestion({ onLeave, onStay }: LeavingQuestionProps) {
  return (
    <Dialog
      role="alertdialog"
      danger
      width={400}
      title={t.leaveTitle()}
      description={t.leaveText()}
      submitLabel={t.leave()}
      cancelLabel={t.stay()}
      onSubmit={onLeave}
      onClose={onStay}
    />
  );
}

/** A modal dialog, open while it is rendered. */
export function Dialog(props: DialogProps) {
  const { title, description, width = 440, onClose, onSubmit, submitDisabled, busy, danger, footer, children } = props;
  const [restoreFocus] = useState(captureOrigin);
  const [asksToLeave, setAsksToLeave] = useState(false);
  function submit(event: SubmitEvent) {
    event.preventDefault();
    // React would carry it on to the form of a dialog around this one.
    event.stopPropagation();
    if (!submitDisabled && !busy) onSubmit?.();
  }
  const popup = useRef<HTMLDivElement>(null);
  const notePopup = useCallback(
    (element: HTMLDivElement | null) => {
      popup.current = element;
      if (element) noteWayBack(element, restoreFocus);
      return guardOverlay(element);
    },
    [restoreFocus],
  );
  const submitButton = useRef<HTMLButtonElement>(null);
  function dismiss(_open: boolean, { event }: Base.Root.ChangeEventDetails) {
    // Every open dialog hears Escape; it is meant for the one that it was pressed in, else for what is topmost.
    const within = event.target instanceof Element ? event.target.closest("[data-ui-dialog]") : null;
    // Some pop-ups remain in the page when they are closed.
    const overlays = [...document.querySelectorAll("[data-ui-dialog], [data-ui-popup]")];
    const topmost = overlays.findLast((overlay) => overlay.checkVisibility());
    if ((within ?? topmost) !== popup.current) return;
    if (props.isChanged) setAsksToLeave(true);
    else onClose?.();
  }
  function initialFocus() {
    if (props.takesKeys === false) return false;
    // Enter answers a question, unless that would do harm.
    return props.role === "alertdialog" && !danger ? submitButton : undefined;
  }
  function finalFocus() {
    // At this point the dialog is closed, and its action has had the opportunity to move the focus.
    queueMicrotask(() => document.activeElement === document.body && restoreFocus());
    return false;
  }
  return (
    <Base.Root open onOpenChange={dismiss} disablePointerDismissal={!props.closesOnBackdrop}>
      <Base.Portal className={styles.layer}>
        <Base.Backdrop forceRender className={styles.backdrop} />
        <Base.Popup
          role={props.role ?? "dialog"}
          ref={notePopup}
          initialFocus={initialFocus()}
          finalFocus={finalFocus}
          className={classNames(styles.dialog, props.className)}
          style={{ width }}
          data-ui-dialog=""
          data-ui-modal=""
          data-testid={props["data-testid"]}
        >
          <form onSubmit={submit} noValidate className={styles.form}>
            <Base.Title className={styles.title}>{title}</Base.Title>
            <div className={styles.body}>
              {description && (
                <Base.Description render={<div />} className={styles.description}>
                  {description}
                </Base.Description>
              )}
              {children}
            </div>
            {(footer || onSubmit) && (
              <div className={styles.footer}>
                {footer}
                {onSubmit && (
                  <>
                    <Button onClick={() => onClose?.()}>{props.cancelLabel ?? t.cancel()}</Button>
                    <Button
                      ref={submitButton}
                      type="submit"
                      variant={danger ? "danger" : "primary"}
                      disabled={submitDisabled}
                      loading={busy}
                    >
                      {props.submitLabel ?? t.ok()}
                    </Button>
                  </>
                )}
              </div>
            )}
          </form>
          {onClose && (
            <Base.Close aria-label={t.close()} className={styles.close}>
              <Icon name="close" />
            </Base.Close>
          )}
          {asksToLeave && <LeavingQuestion onLeave={() => onClose?.()} onStay={() => setAsksToLeave(false)} />}
        </Base.Popup>
      </Base.Portal>
    </Base.Root>
  );
}
