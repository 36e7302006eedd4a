import { Button, WarningTriangleIcon } from "../../../../ui-kit/index.ts";
import { t } from "./texts.ts";
import styles from "./upload.module.css";

interface SecurityScanFailureCardProps {
  readonly isInstalling: boolean;
  readonly onCancel: () => void;
  readonly onSkip: () => void;
}

/**
 * Is shown when the security check of a skill couldn't be made. The person decides whether to install the skill without
 * it.
 */
export function SecurityScanFailureCard({ isInstalling, onCancel, onSkip }: SecurityScanFailureCardProps) {
  return (
    <section role="alert" className={styles.scan}>
      <WarningTriangleIcon />
      <strong>{t.scanFailed()}</strong>
      <p>{t.scanFailedText()}</p>
      <div>
        <Button disabled={isInstalling} onClick={onCancel}>
          {t.cancel()}
        </Button>
        <Button variant="primary" loading={isInstalling} onClick={onSkip}>
          {t.skipScan()}
        </Button>
      </div>
    </section>
  );
}
