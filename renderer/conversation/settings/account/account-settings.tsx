import { useState } from "react";
import { Button, confirm } from "../../../ui-kit/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { useUser } from "../../session/index.ts";
import { SettingsSection } from "../settings-section.tsx";
import { deregisterAccount } from "./deregistration.ts";
import { t } from "./texts.ts";

export function AccountSettings() {
  const name = useUser(({ userName, userId }) => userName || userId);
  const [isBusy, setBusy] = useState(false);

  async function deregister() {
    const question = {
      title: t.deregisterTitle(),
      message: t.deregisterMessage(),
      confirmLabel: t.confirmDeregister(),
      danger: true,
    };
    if (!(await confirm(question))) return;
    setBusy(true);
    const problem = await deregisterAccount();
    // Without a problem, the page is about to be loaded again.
    if (!problem) return;
    reportErrorToast(problem, { fallbackTitle: t.deregisterFailed(), duration: 4000 });
    setBusy(false);
  }
  return (
    <>
      <SettingsSection title={t.current()} action={name} />
      <SettingsSection
        title={t.deregister()}
        description={t.deregisterText()}
        action={
          <Button variant="danger" loading={isBusy} onClick={deregister}>
            {t.deregister()}
          </Button>
        }
      />
    </>
  );
}
