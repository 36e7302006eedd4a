import { ended } from "../../../../shared/index.ts";
import { Button, defineMessages, holdKeys, Icon, releaseKeys, Spinner } from "../../../ui-kit/index.ts";
import { closePane, editor, reportFailure, runtime, useEditor } from "../../editor/index.ts";
import { useAi } from "../store.ts";
import styles from "./ai-button.module.css";

const t = defineMessages({ ai: ["AI 助手", "AI Assistant"] });

/** Opens the assistant. Beside a thread, that is the thread's own, so that there is only one. */
async function openAssistant(): Promise<void> {
  holdKeys();
  const answer = runtime.hasConversation ? await runtime.requestAssistant().catch(() => undefined) : undefined;
  if (!answer?.ok) return editor.setState({ pane: "ai" });
  await keysGone();
  const typed = releaseKeys();
  if (typed) await runtime.requestAssistant(typed);
}

/** Waits until the focus, and with it the keys, has gone to another view. */
async function keysGone(): Promise<void> {
  if (document.hasFocus()) await new Promise((done) => window.addEventListener("blur", done, { once: true }));
}

export function AiButton() {
  const isOpen = useEditor((state) => state.pane === "ai");
  const busy = useAi((state) => state.busy);
  const press = () => (isOpen ? closePane() : openAssistant().catch(reportFailure));
  // A pointer on the button is likely to press it, so the panel's code is loaded ahead.
  const loadAhead = () => void ended(import("./ai-panel.tsx"));
  return (
    <Button
      variant="primary"
      className={styles.button}
      aria-label={t.ai()}
      aria-expanded={isOpen}
      onPointerEnter={loadAhead}
      onClick={press}
    >
      {busy ? <Spinner decorative /> : <Icon name="ai" />}
      <span className={styles.label}>{t.ai()}</span>
    </Button>
  );
}
