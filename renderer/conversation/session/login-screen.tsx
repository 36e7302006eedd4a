import { useCallback, useEffect, useState } from "react";
import { Button } from "../../ui-kit/index.ts";
import { useDistributionPolicy } from "../backend-access/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";
import { AlertBar } from "../notices/index.ts";
import { PageLoadingFallback, PlainScreen } from "../screen-kit/index.ts";
import { AgreementLinks, useAgreement } from "./agreements.tsx";
import { signIn } from "./login-exchange.ts";
import { LoginHero } from "./login-hero.tsx";
import { useLoggedOut } from "./login-state.ts";
import { t } from "./texts.ts";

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
