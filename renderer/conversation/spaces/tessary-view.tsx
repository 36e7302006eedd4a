import type { ReactNode } from "react";
import { EmptyState } from "../../ui-kit/index.ts";
import { HeaderButton, ViewSlot } from "../panel/index.ts";
import { PageLoadingFallback } from "../screen-kit/index.ts";
import styles from "./spaces.module.css";
import { t } from "./texts.ts";
import { useTessaryViewport } from "./use-tessary-viewport.ts";

interface TessaryViewProps {
  /** A page of the service; else its start. */
  readonly page: string | undefined;
  /** Puts the view and its buttons where they belong. */
  readonly children: (actions: ReactNode, view: ReactNode) => ReactNode;
}

/** There is one at a time, since the desktop has one view for it. */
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
