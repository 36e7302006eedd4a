import { Toast } from "@base-ui/react/toast";
import { IconButton } from "../controls/button.tsx";
import { keepFocus } from "../focus.ts";
import { Icon } from "../icons/icon.tsx";
import { t } from "../kit-messages.ts";
import styles from "./toast.module.css";

const TONES = ["info", "success", "warning", "error"] as const;

interface ToastOptions {
  readonly tone?: (typeof TONES)[number];
  /** In milliseconds; 0 keeps it until it is closed. */
  readonly duration?: number;
  readonly action?: { readonly label: string; readonly run: () => void };
}

const manager = Toast.createToastManager();

/** Says something in passing; the same text again replaces the earlier one. Gives a function that takes it away. */
export function toast(message: string, { tone = "info", duration, action }: ToastOptions = {}): () => void {
  const close = () => manager.close(message);
  function act() {
    close();
    action?.run();
  }
  manager.add({
    id: message,
    title: message,
    type: tone,
    timeout: duration ?? (tone === "error" || action ? 8000 : 3500),
    actionProps: action && { children: action.label, onClick: act },
  });
  return close;
}

function Toasts() {
  return Toast.useToastManager().toasts.map((shown) => (
    <Toast.Root key={shown.id} toast={shown} swipeDirection={[]} className={styles.toast}>
      <Icon name={TONES.find((tone) => tone === shown.type) ?? "info"} className={styles.icon} />
      <Toast.Title render={<span />} className={styles.message} />
      <Toast.Action className={styles.action} />
      <IconButton icon="close" size="xs" label={t.close()} onClick={() => manager.close(shown.id)} />
    </Toast.Root>
  ));
}

export function ToastHost() {
  return (
    <Toast.Provider toastManager={manager} limit={4}>
      <Toast.Portal>
        <Toast.Viewport aria-label={t.notifications()} className={styles.viewport} onMouseDown={keepFocus}>
          <Toasts />
        </Toast.Viewport>
      </Toast.Portal>
    </Toast.Provider>
  );
}
