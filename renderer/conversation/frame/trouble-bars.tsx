/** Bars above every screen that tell of problems, such as a lost connection. */
import { useEffect, useRef, useState } from "react";
import { runUnobserved } from "../../../shared/index.ts";
import { Button } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import { BUILD_VERSION, compareVersions } from "../diagnostics/index.ts";
import { AlertBar, reportErrorToast } from "../notices/index.ts";
import { registerReconnectCallback, useSocketStatus } from "../socket/index.ts";
import { useDesktopTrouble } from "./desktop-wiring.ts";
import styles from "./frame.module.css";
import { t } from "./texts.ts";

/** A connection that returns sooner isn't mentioned. */
const PATIENCE_MS = 1500;
/** At the start the connection takes longer, and nothing was lost yet. */
const FIRST_PATIENCE_MS = 8000;

function useIsOffline(): boolean {
  const isConnected = useSocketStatus((status) => status === "connected");
  const [isLong, setLong] = useState(false);
  const wasConnected = useRef(false);
  useEffect(() => {
    wasConnected.current ||= isConnected;
    if (isConnected) return setLong(false);
    const timer = setTimeout(setLong, wasConnected.current ? PATIENCE_MS : FIRST_PATIENCE_MS, true);
    return () => clearTimeout(timer);
  }, [isConnected]);
  return isLong;
}

/**
 * Whether page and backend have the same version. The backend may have been replaced while the page was open. If it
 * doesn't report its version, that counts as the same.
 */
function useVersionMatch(): boolean {
  const [version, setVersion] = useState(BUILD_VERSION);
  useEffect(() => {
    const ask = () => runUnobserved(async () => setVersion((await callBackend("version")).curversion));
    return registerReconnectCallback(ask);
  }, []);
  return compareVersions(version, BUILD_VERSION) === 0;
}

export function TroubleBars() {
  const { backendGaveUp, diskLow } = useDesktopTrouble();
  const isOffline = useIsOffline();
  const matched = useVersionMatch();
  const restart = () => invokeDesktopChannel("window.restart").catch(reportErrorToast);
  return (
    <div className={styles.bars}>
      {backendGaveUp && (
        <AlertBar mode="error" action={<Button onClick={restart}>{t.restart()}</Button>}>
          {t.gaveUp()}
        </AlertBar>
      )}
      {isOffline && !backendGaveUp && <AlertBar mode="warning">{t.reconnecting()}</AlertBar>}
      {diskLow && (
        <AlertBar mode="warning" onClose={() => useDesktopTrouble.setState({ diskLow: false })}>
          {t.diskLow()}
        </AlertBar>
      )}
      {!matched && (
        <AlertBar action={<Button onClick={() => location.reload()}>{t.reload()}</Button>}>{t.outdated()}</AlertBar>
      )}
    </div>
  );
}
