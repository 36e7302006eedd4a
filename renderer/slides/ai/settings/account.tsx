import { useEffect, useState } from "react";
import type { SlidesResult } from "../../../../pptx-runtime/contract/index.ts";
import { Button, Field } from "../../../ui-kit/index.ts";
import { api } from "../../editor/index.ts";
import styles from "../panel/panel.module.css";
import { t } from "./messages.ts";

const SIGN_IN_POLL_MS = 2000;

/** Signing in happens in the browser; its outcome shows only in the status. */
export function Account() {
  const [status, setStatus] = useState<SlidesResult<"aiBrwStatus">>({ loggedIn: false });
  const [signIn, setSignIn] = useState<"idle" | "started" | "unavailable">("idle");
  const isWaiting = signIn === "started" && !status.loggedIn;
  useEffect(() => {
    const look = () => void api.aiBrwStatus(true).then(setStatus, () => {});
    look();
    const timer = isWaiting ? setInterval(look, SIGN_IN_POLL_MS) : undefined;
    return () => clearInterval(timer);
  }, [isWaiting]);
  const start = () =>
    api.aiBrwLogin().then(
      () => setSignIn("started"),
      () => setSignIn("unavailable"),
    );
  return (
    <Field label={t.account()} error={signIn === "unavailable" ? t.noSignIn() : undefined}>
      <span role="status" className={styles.grow}>
        {status.loggedIn ? t.signedIn({ email: status.email ?? "" }) : isWaiting ? t.waiting() : t.signedOut()}
      </span>
      {!status.loggedIn && <Button onClick={start}>{t.signIn()}</Button>}
    </Field>
  );
}
