import { useEffect, useState } from "react";
import { runUnobserved } from "../../../shared/index.ts";
import { Button } from "../../ui-kit/index.ts";
import { invokeDesktopChannel as ask } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { SettingsSection } from "./settings-section.tsx";
import { t } from "./texts.ts";

/** Is shown only where the IDE is installed, or there is a page from which to get it. */
export function IdeSetting() {
  const [found, setFound] = useState({ installed: false, hasDownload: false });
  useEffect(() => runUnobserved(async () => setFound(await ask("pyxant.detect"))), []);
  const { installed, hasDownload } = found;
  if (!installed && !hasDownload) return null;
  return (
    <SettingsSection
      title={t.ide()}
      description={t.ideText()}
      action={
        <Button onClick={() => void ask("pyxant.launch", { installed }).catch(reportErrorToast)}>
          {installed ? t.openIde() : t.downloadIde()}
        </Button>
      }
    />
  );
}
