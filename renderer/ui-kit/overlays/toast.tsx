import { Toast } from "@base-ui/react/toast";
import type { ReactNode } from "react";
import { IconButton } from "../controls/button.tsx";
import { keepFocus } from "../focus.ts";
import { Icon } from "../icons/icon.tsx";
import { t } from "../kit-messages.ts";
import { guardOverlay } from "./overlay-guard.ts";
import styles from "./toast.module.css";

const TONES = ["info", "success", "warning", "error"] as const;

interface ToastOptions {
  readonly tone?: (typeof TONES)[number];
  readonly title?: string;
  /** In small print under the message. */
  readonly footnote?: ReactNode;
  /** In milliseconds; 0 keeps it until it is closed. */
  readonly duration?: number;
  readonly action?: { readonly label: string; readonly run: () => void };
}

const manager = Toast.createToastManager<Pick<ToastOptions, "title" | "footnote">>();

/** Says something in passing; the same text again replaces the earlier one. Gives a function that takes it away. */
export function toast(message: string, { tone = "info", duration, action, ...data }: ToastOptions = {}): () => void {
  const close = () => manager.close(message);
  function act() {
    close();
    action?.run();
  }
  manager.add({
    id: message,
    title: message,
    data,
    type: tone,
    timeout: duration ?? (tone === "error" || action ? 8000 : 3500),
    actionProps: action && { children: action.label, onClick: act },
  });
  return close;
}

function Toasts() {
  return Toast.useToastManager<ToastOptions>().toasts.map((shown) => (
    <Toast.Root key={shown.id} ref={guardOverlay} toast={shown} swipeDirection={[]} className={styles.toast}>
      <Icon name={TONES.find((tone) => tone === shown.type) ?? "info"} className={styles.icon} />
      <div className={styles.message}>
        {shown.data?.title && <strong className={styles.title}>{shown.data.title}</strong>}
        <Toast.Title render={<span />} />
        {shown.data?.footnote && <div className={styles.footnote}>{shown.data.footnote}</div>}
      </div>
      <Toast.Action className={styles.action} />
      <IconButton icon="close" size="xs" label={t.close()} onClick={() => manager.close(shown.id)} />
    </Toast.Root>
  ));
}

export type ToastPlace = "bottom" | "top-right";

export function ToastHost({ place }: { readonly place: ToastPlace }) {
  return (
    <Toast.Provider toastManager={manager} limit={4}>
      <Toast.Portal>
        <Toast.Viewport
          aria-label={t.notifications()}
          className={styles.viewport}
          data-place={place}
          onMouseDown={keepFocus}
        >
          <Toasts />
        </Toast.Viewport>
      </Toast.Portal>
    </Toast.Provider>
  );
}
