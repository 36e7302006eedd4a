/** The state of the connection to WeCom. It always comes from the backend, which is asked again after each action. */
import { useEffect, useRef, useState } from "react";
import { pause } from "../../../shared/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { loadChannels, refreshChannels, useChannels } from "./channel-list.ts";
import { WECOM_SCAN, type WecomConnection, type WecomMode, type WecomPhase } from "./platform.ts";
import { disconnectWecom, postWecomManual } from "./requests.ts";
import { t } from "./texts.ts";

const CHECK_INTERVAL_MS = 2000;
const MAX_CHECKS = 5;
const NOT_CONNECTED: WecomConnection = { mode: undefined, phase: "disconnected" };

export interface WecomChannel {
  readonly phase: WecomPhase;
  readonly botId: string | undefined;
  /** The kind of connection that the page shows: the present one, or the one to which the person has just agreed. */
  readonly activeMode: WecomMode | undefined;
  readonly action: "none" | "checking" | "disconnecting" | "connecting";
  readonly statusHint: string;
  readonly checkAgain: () => Promise<void>;
  readonly disconnect: () => Promise<void>;
  readonly onAuthorized: () => Promise<void>;
  /** Connects a bot, and returns whether it was accepted. */
  readonly connectBot: (botId: string, secret: string) => Promise<boolean>;
}

function connectionNow(): WecomConnection {
  const platform = useChannels.getState().platforms.find(({ id }) => id === WECOM_SCAN);
  return platform?.wecom?.connection ?? NOT_CONNECTED;
}

export function useWecomChannel(): WecomChannel {
  useChannels(({ platforms }) => platforms);
  const { mode, phase, botId } = connectionNow();
  const [agreed, setAgreed] = useState<WecomMode>();
  const [action, setAction] = useState<WecomChannel["action"]>("none");
  const [statusHint, setHint] = useState("");
  const life = useRef<AbortController>(undefined);
  useEffect(() => {
    life.current = new AbortController();
    return () => life.current?.abort();
  }, []);

  async function check(): Promise<void> {
    setAction("checking");
    setHint("");
    try {
      for (let checks = 0; checks < MAX_CHECKS; checks++) {
        if (checks > 0) await pause(CHECK_INTERVAL_MS, life.current?.signal);
        await refreshChannels();
        const { phase } = connectionNow();
        if (phase === "connected" || phase === "failed") return setAction("none");
      }
      setHint(t.stillConnecting());
    } catch {
      setHint(t.checkFailed());
    }
    setAction("none");
  }

  return {
    phase,
    botId,
    activeMode: mode ?? agreed,
    action,
    statusHint,
    checkAgain: check,
    async disconnect() {
      setAction("disconnecting");
      setHint("");
      try {
        await disconnectWecom(mode ?? agreed);
        setAgreed(undefined);
        toast(t.disconnectedText(), { tone: "success", title: t.disconnected(), duration: 3000 });
        await loadChannels();
      } catch (error) {
        reportErrorToast(error, { fallbackTitle: t.disconnectFailed() });
      }
      setAction("none");
    },
    onAuthorized() {
      setAgreed("qr");
      return check();
    },
    async connectBot(botId, secret) {
      setAction("connecting");
      try {
        await postWecomManual("connectWecomBot", { body: { botId, secret } }, t.botNotConnected());
      } catch (error) {
        reportErrorToast(error, { fallbackTitle: t.failed() });
        setAction("none");
        return false;
      }
      setAgreed("manual");
      await check();
      return true;
    },
  };
}
