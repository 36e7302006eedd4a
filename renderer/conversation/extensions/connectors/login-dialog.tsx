import { useEffect, useState } from "react";
import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { Dialog, Spinner, showDialog, toast } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { AlertBar, describeError } from "../../notices/index.ts";
import { noteBegunLogin } from "./begun-login.ts";
import { useConnectors } from "./connector-store.ts";
import styles from "./connectors.module.css";
import { t } from "./texts.ts";

interface LoginDialogProps {
  readonly connector: McpConnector;
  readonly onClose: () => void;
}

/**
 * Waits while the person signs in on the server's page. That opens in their browser, where they may be signed in
 * already.
 */
function LoginDialog({ connector: { id, name }, onClose }: LoginDialogProps) {
  const [url, setUrl] = useState<string>();
  const [problem, setProblem] = useState<string>();
  const [isOpened, setOpened] = useState(false);
  const isConnected = useConnectors(({ connectors }) =>
    connectors.some(
      ({ status, credentialState, ...connector }) =>
        connector.id === id && status === "connected" && credentialState !== "authorization_required",
    ),
  );
  useEffect(() => {
    callBackend("authorizeConnector", { params: { id } }).then(
      (answer) => {
        noteBegunLogin(answer.url);
        setUrl(answer.url);
      },
      (error) => setProblem(describeError(error).message),
    );
  }, [id]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it closes once
  useEffect(() => {
    if (!isConnected) return;
    toast(t.nowConnected({ name }), { tone: "success" });
    onClose();
  }, [isConnected]);

  function openPage() {
    toast(t.redirecting());
    window.open(url, "_blank", "noopener,noreferrer");
    setOpened(true);
  }
  function cancel() {
    if (isOpened) announceCancelledLogin(name);
    onClose();
  }
  return (
    <Dialog
      title={t.loginTitle({ name })}
      description={!problem && t.loginText()}
      submitLabel={isOpened ? t.openAgain() : t.openLogin()}
      submitDisabled={!url}
      onSubmit={openPage}
      onClose={cancel}
    >
      {problem && <AlertBar mode="error">{problem}</AlertBar>}
      {!problem && (!url || isOpened) && (
        <div className={styles.waiting}>
          <Spinner decorative />
          {url ? t.loginWaiting() : t.loginPreparing()}
        </div>
      )}
    </Dialog>
  );
}

/** Tells the person that a login was cancelled, because its dialog was closed too early. */
export function announceCancelledLogin(name: string): void {
  toast(t.connectAgain({ name }), { title: t.loginCancelled({ name }), duration: 4000 });
}

export function showLogin(connector: McpConnector): void {
  void showDialog((close) => <LoginDialog connector={connector} onClose={close} />);
}
