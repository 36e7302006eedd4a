import { type MouseEvent, useState } from "react";
import { Button, toast } from "../../../ui-kit/index.ts";
import { useHost } from "../../host.ts";
import { t } from "../../texts.ts";
import { type NodeProps, useSurface } from "../surface-context.ts";
import { buildUserAction, findInvalidFields, summarizeFields } from "../user-action.ts";
import styles from "./components.module.css";

/** Matches button texts that only mean "submit", without saying what is submitted. */
const SAYS_SUBMIT = /^(确认|立即)?提交$|^submit$/i;

export function A2UIButton({ node }: NodeProps) {
  const { surface, tree, draw } = useSurface();
  const { replies } = useHost();
  const [isSending, setSending] = useState(false);
  const { action, primary, child } = node.properties;

  async function press(event: MouseEvent<HTMLElement>) {
    const invalid = findInvalidFields(surface, tree, node);
    if (invalid.length > 0) {
      event.currentTarget.closest(".a2ui-surface")?.querySelector<HTMLElement>("[aria-invalid=true]")?.focus();
      return void toast(t.correctFirst({ fields: invalid.join("、") }), { tone: "warning" });
    }
    const secrets: Record<string, string> = {};
    const userAction = buildUserAction(surface, tree, node, (secret) => {
      const name = `••••${crypto.randomUUID().slice(0, 8)}`;
      secrets[name] = secret;
      return name;
    });
    // The second click of a double click could otherwise answer the next question.
    if (!userAction || !replies || event.detail > 1) return;
    setSending(true);
    const label = event.currentTarget.textContent.trim() || userAction.name;
    const heading = SAYS_SUBMIT.test(label) ? t.submitted() : t.submittedBy({ label });
    const text = [heading, ...summarizeFields(surface, tree, node)].join("\n");
    await replies
      .send({ text, agentContent: JSON.stringify({ userAction }), secrets })
      .finally(() => setSending(false));
  }

  return (
    <Button
      variant={primary === true ? "primary" : "default"}
      className={styles.button}
      loading={isSending}
      disabled={!action || !replies}
      onClick={press}
    >
      {draw(child)}
    </Button>
  );
}
