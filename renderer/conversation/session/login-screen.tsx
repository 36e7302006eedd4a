import { Fragment, useCallback, useEffect, useState } from "react";
import { z } from "zod";
import type { DistributionPolicy } from "../../../shared/conversation/index.ts";
import { Button } from "../../ui-kit/index.ts";
import { useDistributionPolicy } from "../backend-access/index.ts";
import { storedState } from "../base/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";
import { AlertBar } from "../notices/index.ts";
import { PageLoadingFallback, PlainScreen } from "../screen-kit/index.ts";
import styles from "./agreements.module.css";
import { signIn } from "./login-exchange.ts";
import { LoginHero } from "./login-hero.tsx";
import { useLoggedOut } from "./login-state.ts";
import { t } from "./texts.ts";

/** The agreements that the person has accepted, in their version of that time. New versions must be accepted again. */
const useAgreed = storedState("quorvel-agreed", z.string(), "");

export function LoginScreen() {
  const [wasLoggedOut] = useState(() => useLoggedOut.getState());
  const { policy, status } = useDistributionPolicy();
  const { hasAgreed, agree } = useAgreement(policy.agreements);
  const isAutomatic = isDesktopApp() && !wasLoggedOut && hasAgreed;
  const [busy, setBusy] = useState(false);
  const [problem, setProblem] = useState<string>();
  const enter = useCallback(async () => {
    setBusy(true);
    setProblem(await signIn(() => invokeDesktopChannel("login.requestCode")));
    setBusy(false);
  }, []);
  useEffect(() => {
    if (isAutomatic && status !== "waiting") void enter();
  }, [isAutomatic, status, enter]);

  if (isAutomatic && !problem) return <PageLoadingFallback />;
  if (!isDesktopApp()) return <PlainScreen title={t.welcome()} description={t.openLink()} />;
  return (
    <PlainScreen title={t.welcome()} description={t.local()} hero={<LoginHero layout="standalone" />}>
      {problem && <AlertBar mode="error">{problem}</AlertBar>}
      <Button
        variant="primary"
        loading={busy}
        onClick={() => {
          agree();
          void enter();
        }}
      >
        {hasAgreed ? t.enter() : t.agreeAndEnter()}
      </Button>
      <AgreementLinks agreements={policy.agreements} />
    </PlainScreen>
  );
}

type Agreements = DistributionPolicy["agreements"];

/** The agreements that an edition requires, and whether the person has accepted them. */
function useAgreement(agreements: Agreements = []) {
  const asked = agreements.length > 0 ? JSON.stringify(agreements) : "";
  const agreed = useAgreed();
  return {
    hasAgreed: asked === "" || asked === agreed,
    agree: () => void (asked && useAgreed.setState(asked, true)),
  };
}

function AgreementLinks({ agreements = [] }: { readonly agreements: Agreements }) {
  if (agreements.length === 0) return null;
  return (
    <p className={styles.agreements}>
      {t.agreeing()}
      {agreements.map(({ title, url }, index) => (
        <Fragment key={title}>
          {index > 0 && (index === agreements.length - 1 ? t.and() : t.listComma())}
          {url ? (
            <a href={url} target="_blank" rel="noopener noreferrer">
              《{title}》
            </a>
          ) : (
            `《${title}》`
          )}
        </Fragment>
      ))}
    </p>
  );
}
