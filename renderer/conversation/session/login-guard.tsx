import { type ReactNode, useEffect } from "react";
import { onSessionRefused } from "../backend-access/index.ts";
import { PageLoadingFallback } from "../screen-kit/index.ts";
import { LoginScreen } from "./login-screen.tsx";
import { checkSession, useLoginState } from "./login-state.ts";
import { t } from "./texts.ts";

const RETRY_MS = 1500;

/** Shows the login in place of the requested screen, so that signing in leads straight to that screen. */
export function LoginGuard({ children }: { readonly children: ReactNode }) {
  const state = useLoginState();
  useEffect(() => onSessionRefused(checkSession), []);
  useEffect(() => {
    if (state === "unknown") void checkSession();
    if (state !== "deferred") return;
    let timer: ReturnType<typeof setTimeout> | undefined = setTimeout(async function retry() {
      await checkSession();
      timer &&= setTimeout(retry, RETRY_MS);
    }, RETRY_MS);
    return () => {
      clearTimeout(timer);
      timer = undefined;
    };
  }, [state]);

  if (state === "authenticated") return children;
  if (state === "reauth-required") return <LoginScreen />;
  return <PageLoadingFallback text={state === "deferred" ? t.waiting() : undefined} />;
}
