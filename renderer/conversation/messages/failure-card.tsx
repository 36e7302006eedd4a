import { useTransition } from "react";
import type { ErrorFallback } from "../../../shared/conversation/index.ts";
import { MarkdownContent } from "../../rich-content/index.ts";
import { Button, Icon } from "../../ui-kit/index.ts";
import { navigateTo, PATHS } from "../base/index.ts";
import { CopyButton } from "../notices/index.ts";
import { openSettings } from "../settings/index.ts";
import { askAgain } from "../slides/index.ts";
import { useThread } from "../threads/index.ts";
import styles from "./bubble.module.css";
import { useDisclosure } from "./disclosure.ts";
import { buildErrorReport, failureText, isTransient, needsModelSetup, needsProxySetup } from "./error-report.ts";
import { t } from "./texts.ts";

interface FailureCardProps {
  readonly threadId: string;
  readonly answerId: string;
  readonly error: ErrorFallback;
  readonly isLast: boolean;
}

/** Why a turn failed, and what can be done about it. */
export function FailureCard({ threadId, answerId, error, isLast }: FailureCardProps) {
  const [showsReport, toggleReport] = useDisclosure(`${threadId}:failure:${error.serial}`, false);
  const [isRetrying, startRetry] = useTransition();
  const isInTrash = useThread(threadId)?.deletedAt !== undefined;
  const report = buildErrorReport(t.turnFailed(), error);
  return (
    <div className={styles.failure}>
      <Icon name="error" className={styles.failureIcon} />
      <div role={isLast ? "alert" : undefined}>
        <MarkdownContent content={failureText(error)} />
      </div>
      <div className={styles.actions} data-density="compact">
        {!isInTrash && (
          <Button
            icon="refresh"
            variant={isLast && isTransient(error) ? "primary" : "default"}
            loading={isRetrying}
            onClick={() => startRetry(() => askAgain(threadId, answerId))}
          >
            {t.retry()}
          </Button>
        )}
        {needsModelSetup(error) && (
          <Button variant="primary" onClick={() => navigateTo(PATHS.models)}>
            {t.modelSetup()}
          </Button>
        )}
        {needsProxySetup(error) && (
          <Button variant={isTransient(error) ? "default" : "primary"} onClick={() => openSettings("network")}>
            {t.proxySetup()}
          </Button>
        )}
        <Button variant="ghost" aria-expanded={showsReport} onClick={toggleReport}>
          {t.errorDetails()}
        </Button>
      </div>
      {showsReport && (
        <div className={styles.report}>
          <pre>{report}</pre>
          <CopyButton text={report} label={t.copyReport()} />
        </div>
      )}
    </div>
  );
}
