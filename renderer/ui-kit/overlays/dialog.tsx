import { Dialog as Base } from "@base-ui/react/dialog";
import { type ReactNode, type SubmitEvent, useCallback, useRef, useState } from "react";
import { classNames, type Styled } from "../class-names.ts";
import { Button } from "../controls/button.tsx";
import { captureOrigin, restoreFocusAfter } from "../focus.ts";
import { Icon } from "../icons/icon.tsx";
import { t } from "../texts.ts";
import styles from "./dialog.module.css";
import { guardOverlay } from "./overlay-guard.ts";

interface DialogProps extends Styled {
  readonly title: string;
  readonly description?: ReactNode;
  readonly width?: number;
  /** Called for Escape, Cancel and the close button. Without it, the dialog can only be closed by its own buttons. */
  readonly onClose?: () => void;
  /**
   * Whether something was entered that would be lost. Escape and the close button then ask first, but Cancel doesn't.
   */
  readonly isChanged?: boolean;
  /** Called for Enter and the primary button. */
  readonly onSubmit?: () => void;
  readonly submitLabel?: string;
  readonly cancelLabel?: string;
  readonly submitDisabled?: boolean;
  readonly busy?: boolean;
  readonly danger?: boolean;
  /** Whether the dialog gets the focus when it opens. */
  readonly takesKeys?: boolean;
  /** Whether a click on the background closes the dialog. This is for simple choices, in which no input can be lost. */
  readonly closesOnBackdrop?: boolean;
  /** Additional buttons before Cancel and OK. Without `onSubmit`, these are the only ones. */
  readonly footer?: ReactNode;
  readonly role?: "dialog" | "alertdialog";
  readonly children?: ReactNode;
}

interface LeavingQuestionProps {
  readonly onLeave: () => void;
  readonly onStay: () => void;
}

/** Asks before a form with entered values is closed. */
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

/** A modal dialog, which is open as long as it is rendered. */
export function Dialog(props: DialogProps) {
  const { title, description, width = 440, onClose, onSubmit, submitDisabled, busy, danger, footer, children } = props;
  const [restoreFocus] = useState(captureOrigin);
  const [asksToLeave, setAsksToLeave] = useState(false);
  function submit(event: SubmitEvent) {
    event.preventDefault();
    // React would also submit the form of a dialog that contains this one.
    event.stopPropagation();
    if (!submitDisabled && !busy) onSubmit?.();
  }
  const popup = useRef<HTMLDivElement>(null);
  const notePopup = useCallback(
    (element: HTMLDivElement | null) => {
      popup.current = element;
      if (element) restoreFocusAfter(element, restoreFocus);
      return guardOverlay(element);
    },
    [restoreFocus],
  );
  const submitButton = useRef<HTMLButtonElement>(null);
  function dismiss(_open: boolean, { event }: Base.Root.ChangeEventDetails) {
    // All open dialogs receive Escape. It closes the one with the focus, or else the topmost one.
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
    // Enter confirms a question, unless the action could do harm.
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
