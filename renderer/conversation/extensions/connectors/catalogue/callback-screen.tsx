import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import { Button } from "../../../../ui-kit/index.ts";
import { callBackend } from "../../../backend-access/index.ts";
import { CONNECTORS_PATH, navigateTo } from "../../../base/index.ts";
import { describeError } from "../../../notices/index.ts";
import { PageLoadingFallback, PlainScreen } from "../../../screen-kit/index.ts";
import { takeBegunLogin } from "../begun-login.ts";
import { t } from "./texts.ts";

/**
 * Completes a login at a service. This address can be opened by any web page, so the parameters are sent to the backend
 * only if the login was started here.
 */
async function finish(search: string): Promise<string | undefined> {
  const query = new URLSearchParams(search);
  if (query.has("error")) return t.declined();
  const [code, state] = [query.get("code"), query.get("state")];
  if (!code || !state || takeBegunLogin() !== state) return t.notBegun();
  return callBackend("finishConnectorLogin", { body: { code, state } }).then(
    () => undefined,
    (error) => describeError(error).message,
  );
}

const leave = () => navigateTo(CONNECTORS_PATH, { replace: true });

export function ConnectorCallbackScreen() {
  const { search } = useLocation();
  const [problem, setProblem] = useState<string>();
  useEffect(() => {
    let isShown = true;
    void finish(search).then((failure) => {
      if (failure) setProblem(failure);
      else if (isShown) leave();
    });
    return () => {
      isShown = false;
    };
  }, [search]);
  if (!problem) return <PageLoadingFallback text={t.finishing()} />;
  return (
    <PlainScreen title={t.notFinished()} description={problem}>
      <Button variant="primary" onClick={leave}>
        {t.toConnectors()}
      </Button>
    </PlainScreen>
  );
}
