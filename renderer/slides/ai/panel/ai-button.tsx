import { Button, defineMessages, Icon, Spinner } from "../../../ui-kit/index.ts";
import { runtime, togglePane, useEditor } from "../../editor/index.ts";
import { useAi } from "../store.ts";
import styles from "./ai-button.module.css";

const t = defineMessages({ ai: ["AI 助手", "AI Assistant"] });

export function AiButton() {
  const isOpen = useEditor((state) => state.pane === "ai");
  const busy = useAi((state) => state.busy);
  /** Beside a thread there is one assistant, and it is that of the thread. */
  async function press() {
    const isBesideThread = !isOpen && runtime.hasConversation;
    const answer = isBesideThread ? await runtime.requestAssistant().catch(() => undefined) : undefined;
    if (!answer?.ok) togglePane("ai");
  }
  return (
    <Button variant="primary" className={styles.button} aria-label={t.ai()} aria-expanded={isOpen} onClick={press}>
      {busy ? <Spinner decorative /> : <Icon name="ai" />}
      <span className={styles.label}>{t.ai()}</span>
    </Button>
  );
}
