import { GrantList } from "../../interactions/index.ts";
import { ApprovalCard } from "./approval-card.tsx";
import { CleanupRecordsSection } from "./cleanup-card.tsx";
import { SandboxItems } from "./sandbox-items.tsx";
import styles from "./security.module.css";
import { t } from "./texts.ts";

export function SecurityCenterPanel({ active }: { readonly active: boolean }) {
  return (
    <>
      <ApprovalCard active={active} />
      <h3 className={styles.title}>{t.grants()}</h3>
      <GrantList />
      <h3 className={styles.title}>{t.sandbox()}</h3>
      <SandboxItems />
      <h3 className={styles.title}>{t.trash()}</h3>
      <CleanupRecordsSection active={active} />
    </>
  );
}
