/** A resident surface in its slot: placed, shown while this is on screen, and offered its recovery after a crash. */
import { useCallback, useEffect, useRef, useState } from "react";
import { AsyncMutex, ended } from "../../../shared/index.ts";
import type { RecoveryAction, SurfaceBounds, SurfaceSnapshot } from "../../../shared/surfaces/index.ts";
import { Button, EmptyState, isChrome, isTextField, Spinner, toast } from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { ViewSlot } from "../panel/index.ts";
import styles from "./slides.module.css";
import { control, findSurface, handleOf, residentHandle, useSurfaceHost } from "./surface-control.ts";
import { t } from "./texts.ts";

const WAITS_TO_BE_SHOWN = new Set<SurfaceSnapshot["lifecycle"]>(["ready-hidden", "inactive-hidden"]);

/** Placing, showing and hiding reach the main process in the order in which the page wanted them. */
const inOrder = new AsyncMutex();
let revision = 0;

/** An editor that an agent brings up must not take the keys from someone who is typing, or in a menu. */
async function activate(surfaceId: string): Promise<void> {
  const surface = residentHandle(surfaceId);
  const { activeElement } = document;
  if (surface)
    await control({ kind: "activate", surface, focus: !isTextField(activeElement) && !isChrome(activeElement) });
}

async function deactivate(surfaceId: string): Promise<void> {
  const surface = residentHandle(surfaceId);
  if (surface) await control({ kind: "deactivate", surface, reason: "tab-hidden" });
}

export function SurfaceView({ surface }: { readonly surface: SurfaceSnapshot }) {
  const { surfaceId, surfaceEpoch, lifecycle, visibility } = surface;
  const rendererEpoch = useSurfaceHost((host) => (host?.suspended ? undefined : host?.rendererEpoch));
  // A restored host leaves its active surface hidden.
  const needsShowing = WAITS_TO_BE_SHOWN.has(lifecycle) || (lifecycle === "active-visible" && visibility === "hidden");
  const unsent = useRef<SurfaceBounds>(undefined);

  // A refusal means that the surface has moved on, and the snapshot that says so will bring this here again.
  const place = useCallback(
    (wanted: SurfaceBounds) => {
      if (!rendererEpoch) return;
      unsent.current = wanted;
      const attach = async () => {
        const bounds = unsent.current;
        unsent.current = undefined;
        const layout = { rendererEpoch, revision: ++revision, deviceScaleFactor: devicePixelRatio };
        if (bounds) await control({ kind: "attach-slot", surface: { surfaceId, surfaceEpoch }, bounds, ...layout });
      };
      void ended(inOrder.run(attach));
    },
    [surfaceId, surfaceEpoch, rendererEpoch],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new epoch has been placed anew, and is hidden
  useEffect(() => {
    if (needsShowing && rendererEpoch) void ended(inOrder.run(() => activate(surfaceId)));
  }, [surfaceId, surfaceEpoch, rendererEpoch, needsShowing]);
  useEffect(() => () => void ended(inOrder.run(() => deactivate(surfaceId))), [surfaceId]);

  if (lifecycle === "failed-recoverable") return <Crashed surfaceId={surfaceId} />;
  return (
    <ViewSlot onBounds={place}>
      {visibility === "hidden" && <Opening />}
      {/* Under the view, so that a presentation that makes way for a dialog does not seem to be gone. */}
      {visibility === "occluded" && <EmptyState icon="fileSlides" title={surface.title} description={t.yielded()} />}
    </ViewSlot>
  );
}

export function Opening() {
  return (
    <p role="status" className={styles.opening}>
      <Spinner decorative />
      {t.opening()}
    </p>
  );
}

function Crashed({ surfaceId }: { readonly surfaceId: string }) {
  const [running, setRunning] = useState<RecoveryAction>();
  async function recover(action: RecoveryAction) {
    const surface = findSurface(surfaceId);
    if (!surface || running) return;
    setRunning(action);
    try {
      const result = await control({ kind: "recover", surface: handleOf(surface), action });
      if (result.kind === "failed") throw new Error(result.reason);
      if (result.kind === "recovery-copy-saved") toast(t.recoveryCopySaved(), { tone: "success" });
    } catch (error) {
      reportErrorToast(error, { fallbackTitle: t.recoveryFailed() });
    } finally {
      setRunning(undefined);
    }
  }
  const button = (action: RecoveryAction) => ({ loading: running === action, onClick: () => recover(action) });
  const actions = (
    <div className={styles.actions}>
      <Button variant="primary" {...button("rebuild-view")}>
        {t.rebuild()}
      </Button>
      <Button {...button("save-recovery-copy")}>{t.saveRecoveryCopy()}</Button>
    </div>
  );
  return (
    <EmptyState
      icon="warning"
      title={t.crashed()}
      description={t.crashedHint()}
      action={actions}
      className={styles.instead}
    />
  );
}
