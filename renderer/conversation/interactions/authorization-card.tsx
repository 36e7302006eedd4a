import { Button } from "../../ui-kit/index.ts";
import { CardFrame } from "./card-frame.tsx";
import styles from "./cards.module.css";
import type { PendingAuthorization } from "./store.ts";
import { t } from "./texts.ts";
import { useSubmission } from "./use-submission.ts";

const ANSWERS = [
  { name: "refuse", granted: false, scope: "once" },
  { name: "global", granted: true, scope: "global" },
  { name: "thread", granted: true, scope: "thread" },
  { name: "once", granted: true, scope: "once" },
] as const;

interface AuthorizationCardProps {
  readonly request: Pick<PendingAuthorization, "requestId" | "action" | "reason" | "context">;
  readonly name: string;
}

export function AuthorizationCard({ request, name: asker }: AuthorizationCardProps) {
  const { requestId, action, reason, context } = request;
  const { underWay, failure, submit } = useSubmission<(typeof ANSWERS)[number]["name"]>();
  const actions = ANSWERS.filter(({ name }) => !underWay || name === underWay).map(({ name, granted, scope }) => (
    <Button
      key={name}
      variant={name === "once" ? "primary" : "default"}
      className={granted ? undefined : styles.first}
      loading={name === underWay}
      aria-disabled={name === underWay}
      onClick={() => submit(name, { type: "authorization", requestId, granted, scope })}
    >
      {t[name]()}
    </Button>
  ));
  return (
    <CardFrame icon="shield" title={t.needsLeave({ name: asker })} failure={failure} actions={actions}>
      <p className={styles.subject}>{action}</p>
      {context && <code className={styles.context}>{context}</code>}
      <p className={styles.note}>{reason}</p>
    </CardFrame>
  );
}
