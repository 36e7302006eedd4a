import type { ReactNode } from "react";
import { EmptyState } from "../../ui-kit/index.ts";
import { HeaderButton, ViewSlot } from "../panel/index.ts";
import { PageLoadingFallback } from "../screen-kit/index.ts";
import styles from "./spaces.module.css";
import { t } from "./texts.ts";
import { useTessaryViewport } from "./use-tessary-viewport.ts";

interface TessaryViewProps {
  /** The page to show. Without it, that is the service's start. */
  readonly page: string | undefined;
  /** Arranges the view and its buttons. */
  readonly children: (actions: ReactNode, view: ReactNode) => ReactNode;
}

/** Shows the cloud documents. There can be only one such view at a time, because the desktop has just one for it. */
export function TessaryView({ page, children }: TessaryViewProps) {
  const { phase, picture, onBounds, reload, canOpenOutside, openOutside } = useTessaryViewport(page);
  const actions = (
    <>
      <HeaderButton icon="refresh" label={t.reloadDocuments()} title={t.reload()} onClick={reload} />
      <HeaderButton icon="externalLink" label={t.openOutside()} disabled={!canOpenOutside} onClick={openOutside} />
    </>
  );
  return children(
    actions,
    <ViewSlot onBounds={onBounds}>
      {phase.state === "loading" && <PageLoadingFallback text={t.opening()} />}
      {phase.state === "failed" && (
        <EmptyState
          icon="cloud"
          title={phase.authExpired ? t.loginExpired() : t.failed()}
          description={
            <>
              {!phase.authExpired && <div>{phase.message}</div>}
              {t.reloadHint()}
            </>
          }
        />
      )}
      {phase.state === "ready" && picture && <img src={picture} alt="" className={styles.picture} />}
    </ViewSlot>,
  );
}
