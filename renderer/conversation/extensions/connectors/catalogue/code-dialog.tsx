/** Connects a service that is authorised by its own app, with a code to scan and a page in a pop-up window. */
import { useCallback, useEffect, useRef, useState } from "react";
import type { CatalogueEntry } from "../../../../../shared/conversation/index.ts";
import { Button, Dialog, Spinner, showDialog, toast } from "../../../../ui-kit/index.ts";
import { BackendError, callBackend } from "../../../backend-access/index.ts";
import { AlertBar } from "../../../notices/index.ts";
import { buildShareQrSvg } from "../../../online-shares/index.ts";
import { loadConnectors, useConnectors } from "../connector-store.ts";
import { announceCancelledLogin } from "../login-dialog.tsx";
import { t as connectors } from "../texts.ts";
import styles from "./catalogue.module.css";
import { t } from "./texts.ts";

const USUAL_INTERVAL_MS = 3000;
const USUAL_EXPIRY_MS = 600_000;

type Run =
  | { readonly status: "idle" | "fetching" }
  | { readonly status: "waiting"; readonly picture: string; readonly phase: "app" | "auth" }
  | { readonly status: "error"; readonly problem: string };

function pictureOf(payload: string): string {
  return `data:image/svg+xml,${encodeURIComponent(buildShareQrSvg(payload))}`;
}

function useCodeLogin({ catalogKey, name }: CatalogueEntry): readonly [run: Run, start: () => void] {
  const [run, setRun] = useState<Run>({ status: "idle" });
  const end = useRef<() => void>(undefined);
  useEffect(() => () => end.current?.(), []);

  const start = useCallback(async () => {
    end.current?.();
    const fail = (problem: string) => {
      popup?.close();
      setRun({ status: "error", problem });
    };
    // The pop-up must be opened before anything is awaited, or the browser blocks it.
    const popup = window.open("about:blank", `oauth-popup-${catalogKey}`, "popup");
    if (!popup) return setRun({ status: "error", problem: t.popupBlocked() });
    const timers: ReturnType<typeof setTimeout>[] = [];
    let hasEnded = false;
    end.current = () => {
      hasEnded = true;
      timers.forEach(clearTimeout);
      popup.close();
    };
    setRun({ status: "fetching" });
    try {
      const code = await callBackend("connectorCode", { params: { catalogKey } });
      if (hasEnded) return;
      const { verificationUrl, qrPayload, phase } = code;
      if (!/^https?:/.test(verificationUrl) || !qrPayload) return fail(t.noCode({ name }));
      popup.location.replace(verificationUrl);
      setRun({ status: "waiting", picture: pictureOf(qrPayload), phase });
      timers.push(
        setInterval(() => void loadConnectors(), code.intervalMs ?? USUAL_INTERVAL_MS),
        setTimeout(() => {
          end.current?.();
          setRun({ status: "error", problem: t.codeExpired() });
        }, code.expireMs ?? USUAL_EXPIRY_MS),
      );
    } catch (error) {
      if (hasEnded) return;
      const refused = error instanceof BackendError && error.status > 0;
      fail(refused ? error.message || t.codeFailed({ name }) : t.offline());
    }
  }, [catalogKey, name]);
  return [run, start];
}

function CodeDialog({ service, close }: { readonly service: CatalogueEntry; readonly close: () => void }) {
  const { catalogKey, name, description } = service;
  const [run, start] = useCodeLogin(service);
  const isConnected = useConnectors((list) =>
    list.connectors.some((connector) => connector.catalogKey === catalogKey && connector.status === "connected"),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: it closes once
  useEffect(() => {
    if (!isConnected) return;
    toast(connectors.nowConnected({ name }), { tone: "success" });
    close();
  }, [isConnected]);
  function cancel() {
    if (run.status === "waiting") announceCancelledLogin(name);
    close();
  }
  return (
    <Dialog title={t.connectTitle({ name })} description={description} onClose={cancel}>
      {run.status === "error" && <AlertBar mode="error">{run.problem}</AlertBar>}
      {run.status === "waiting" && (
        <figure className={styles.code}>
          <img src={run.picture} alt={t.code({ name })} width={168} height={168} draggable={false} />
          <figcaption>{run.phase === "app" ? t.scanForApp({ name }) : t.scan({ name })}</figcaption>
        </figure>
      )}
      {run.status === "fetching" ? (
        <Spinner />
      ) : (
        <Button variant={run.status === "waiting" ? "default" : "primary"} icon="qrCode" onClick={start}>
          {run.status === "idle" ? t.startCode() : t.newCode()}
        </Button>
      )}
    </Dialog>
  );
}

export function showCode(service: CatalogueEntry): void {
  void showDialog((close) => <CodeDialog service={service} close={close} />);
}
