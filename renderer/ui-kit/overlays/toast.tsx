import { Toast } from "@base-ui/react/toast";
import { createRef, type ReactNode, useEffect, useState } from "react";
import { IconButton } from "../controls/button.tsx";
import { keepFocus } from "../focus.ts";
import { Icon } from "../icons/icon.tsx";
import { t } from "../texts.ts";
import { guardOverlay } from "./overlay-guard.ts";
import styles from "./toast.module.css";

const TONES = ["info", "success", "warning", "error"] as const;

interface ToastOptions {
  readonly tone?: (typeof TONES)[number];
  readonly title?: string;
  /** Shown in small print below the message. */
  readonly footnote?: ReactNode;
  /** The duration in milliseconds. With 0, the toast stays until it is closed. */
  readonly duration?: number;
  readonly action?: { readonly label: string; readonly run: () => void };
}

const READING_MS = 1000;
const FADED_MS = 300;

const manager = Toast.createToastManager<Pick<ToastOptions, "title" | "footnote">>();

const ends = new Map<string, ReturnType<typeof setTimeout>>();
/** The element that contains the toasts. */
const viewport = createRef<HTMLDivElement>();

/**
 * Closes a toast after some time. The library's own timer stops while the page has no focus. The message would still be
 * there later, when it may no longer be true.
 */
function closeIn(ms: number, message: string): void {
  clearTimeout(ends.get(message));
  ends.delete(message);
  if (ms === 0) return;
  const end = () => {
    if (viewport.current?.matches(":hover, :focus-within")) return closeIn(READING_MS, message);
    ends.delete(message);
    manager.close(message);
  };
  ends.set(message, setTimeout(end, ms));
}

/** Shows a short message. It replaces an earlier toast with the same text. Returns a function that closes it. */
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
    timeout: 0,
    actionProps: action && { children: action.label, onClick: act },
  });
  closeIn(duration ?? (tone === "error" || action ? 8000 : 3500), message);
  return close;
}

/**
 * Whether the toast has faded out. This doesn't rely on the end of the animation, which doesn't run while the page
 * isn't visible.
 */
function useHasFaded(isEnding: boolean): boolean {
  const [hasFaded, setFaded] = useState(false);
  useEffect(() => {
    if (!isEnding) return;
    const faded = setTimeout(() => setFaded(true), FADED_MS);
    return () => clearTimeout(faded);
  }, [isEnding]);
  return isEnding && hasFaded;
}

function PassingToast({ shown }: { readonly shown: Toast.Root.Props["toast"] }) {
  const hasFaded = useHasFaded(shown.transitionStatus === "ending");
  return (
    <Toast.Root
      ref={guardOverlay}
      toast={shown}
      swipeDirection={[]}
      className={styles.toast}
      data-faded={hasFaded || undefined}
    >
      <Icon name={TONES.find((tone) => tone === shown.type) ?? "info"} className={styles.icon} />
      <div className={styles.message}>
        {shown.data?.title && <strong className={styles.title}>{shown.data.title}</strong>}
        <Toast.Title render={<span />} />
        {shown.data?.footnote && <div className={styles.footnote}>{shown.data.footnote}</div>}
      </div>
      <Toast.Action data-link className={styles.action} />
      <IconButton icon="close" size="xs" label={t.close()} onClick={() => manager.close(shown.id)} />
    </Toast.Root>
  );
}

function Toasts() {
  return Toast.useToastManager<ToastOptions>().toasts.map((shown) => <PassingToast key={shown.id} shown={shown} />);
}

export type ToastPlace = "bottom" | "top-right";

export function ToastHost({ place }: { readonly place: ToastPlace }) {
  return (
    <Toast.Provider toastManager={manager} limit={4}>
      <Toast.Portal>
        <Toast.Viewport
          ref={viewport}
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
