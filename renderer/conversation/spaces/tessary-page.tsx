import { type ReactNode, useState } from "react";
import type { Space } from "../../../shared/conversation/index.ts";
import { Button, EmptyState } from "../../ui-kit/index.ts";
import { isDesktopApp } from "../desktop/index.ts";
import { openTessaryDocument } from "./document-address.ts";
import { SpaceSelector } from "./space-selector.tsx";
import styles from "./spaces.module.css";
import { TessaryView } from "./tessary-view.tsx";
import { t } from "./texts.ts";

export function TessaryPage() {
  const [space, setSpace] = useState<Space>();
  const selector = <SpaceSelector space={space} onChange={setSpace} />;
  return isDesktopApp() ? (
    <TessaryView page={space?.url}>
      {(actions, view) => (
        <Frame selector={selector} actions={actions}>
          {view}
        </Frame>
      )}
    </TessaryView>
  ) : (
    <Frame selector={selector}>
      <EmptyState
        icon="cloud"
        title={space?.name ?? t.title()}
        description={t.onlyOutside()}
        action={<Button onClick={() => openTessaryDocument(space?.url)}>{t.openOutside()}</Button>}
        className={styles.outside}
      />
    </Frame>
  );
}

interface FrameProps {
  readonly selector: ReactNode;
  readonly actions?: ReactNode;
  readonly children: ReactNode;
}

function Frame({ selector, actions, children }: FrameProps) {
  return (
    <div className={styles.page}>
      <header className={styles.bar}>
        <h1>{t.title()}</h1>
        {selector}
        <div className={styles.actions}>{actions}</div>
      </header>
      {children}
    </div>
  );
}
