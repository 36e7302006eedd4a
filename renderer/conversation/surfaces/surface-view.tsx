/** Shows an editor in its place on the page, and offers a recovery after a crash. */
import { type ReactNode, useEffect, useMemo, useState } from "react";
import { ended } from "../../../shared/index.ts";
import { RECOVERY_COPY_CANCELLED, type RecoveryAction, type SurfaceSnapshot } from "../../../shared/surfaces/index.ts";
import {
  Button,
  type Command,
  CommandProvider,
  EmptyState,
  type IconName,
  isChrome,
  isTextField,
  Spinner,
  toast,
} from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { ViewSlot } from "../panel/index.ts";
import { takeAskedFile } from "./asked-file.ts";
import { handleOf, type SurfaceClient } from "./client.ts";
import { inOrder, placerOf } from "./placing.ts";
import styles from "./surfaces.module.css";
import { t } from "./texts.ts";

const WAITS_TO_BE_SHOWN = new Set<SurfaceSnapshot["lifecycle"]>(["ready-hidden", "inactive-hidden"]);

/**
 * Activates an editor. If an agent has opened it, it doesn't take the focus from someone who is typing or in a menu.
 */
async function activate({ control, residentHandle }: SurfaceClient, surfaceId: string): Promise<void> {
  const surface = residentHandle(surfaceId);
  if (!surface) return;
  const { activeElement } = document;
  const isBusy = isTextField(activeElement) || isChrome(activeElement);
  await control({ kind: "activate", surface, focus: takeAskedFile() || !isBusy });
}

async function deactivate({ control, residentHandle }: SurfaceClient, surfaceId: string): Promise<void> {
  const surface = residentHandle(surfaceId);
  if (surface) await control({ kind: "deactivate", surface, reason: "tab-hidden" });
}

/** Saves the visible document also when the person is writing beside it. */
function saveCommand({ control, find }: SurfaceClient, surfaceId: string): Command<unknown> {
  const shown = () => {
    const surface = find(surfaceId);
    return surface?.visibility === "visible" ? handleOf(surface) : undefined;
  };
  return {
    id: "surface.save",
    label: t.save,
    keys: ["Mod+S"],
    enabled: () => shown() !== undefined,
    async run() {
      const surface = shown();
      if (surface) await control({ kind: "save", surface });
    },
  };
}

interface SurfaceViewProps {
  readonly client: SurfaceClient;
  readonly surface: SurfaceSnapshot;
  /** Is shown until the editor is there. */
  readonly opening: ReactNode;
  readonly icon: IconName;
  /** Whether a crashed editor can also save its contents to another file. */
  readonly canSaveCopy?: boolean;
}

export function SurfaceView({ client, surface, opening, icon, canSaveCopy = false }: SurfaceViewProps) {
  const { surfaceId, surfaceEpoch, lifecycle, visibility } = surface;
  const rendererEpoch = client.useHost((host) => (host?.suspended ? undefined : host?.rendererEpoch));
  // After the main process has restored the editors, the active one is still hidden.
  const needsShowing = WAITS_TO_BE_SHOWN.has(lifecycle) || (lifecycle === "active-visible" && visibility === "hidden");
  /** The editor is hidden because a dialog of the page is open, or the program asks whether to quit. */
  const isAway = visibility === "occluded" || !rendererEpoch;

  const place = useMemo(
    () => (rendererEpoch ? placerOf(client, { surfaceId, surfaceEpoch }, rendererEpoch) : () => {}),
    [client, surfaceId, surfaceEpoch, rendererEpoch],
  );
  const commands = useMemo(() => [saveCommand(client, surfaceId)], [client, surfaceId]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new epoch has been placed anew, and is hidden
  useEffect(() => {
    if (needsShowing && rendererEpoch) void ended(inOrder.run(() => activate(client, surfaceId)));
  }, [surfaceId, surfaceEpoch, rendererEpoch, needsShowing]);
  useEffect(() => () => void ended(inOrder.run(() => deactivate(client, surfaceId))), [client, surfaceId]);

  if (lifecycle === "failed-recoverable")
    return <Crashed client={client} surfaceId={surfaceId} canSaveCopy={canSaveCopy} />;
  return (
    <CommandProvider source={client.useHost} commands={commands}>
      <ViewSlot onBounds={place}>
        {/* The editor draws itself first and appears a moment later, so this stays until then. */}
        {!isAway && <div aria-hidden={visibility === "visible"}>{opening}</div>}
        {/* Lies under the editor, so that the document doesn't seem to be gone while a dialog hides it. */}
        {isAway && <EmptyState icon={icon} title={surface.title} description={t.yielded()} />}
      </ViewSlot>
    </CommandProvider>
  );
}

export function SurfaceOpening({ children }: { readonly children: ReactNode }) {
  return (
    <div className={styles.opening}>
      <p role="status">
        <Spinner decorative />
        {children}
      </p>
    </div>
  );
}

interface CrashedProps extends Required<Pick<SurfaceViewProps, "client" | "canSaveCopy">> {
  readonly surfaceId: string;
}

function Crashed({ client, surfaceId, canSaveCopy }: CrashedProps) {
  const [running, setRunning] = useState<RecoveryAction>();
  async function recover(action: RecoveryAction) {
    const surface = client.find(surfaceId);
    if (!surface || running) return;
    setRunning(action);
    try {
      const result = await client.control({ kind: "recover", surface: handleOf(surface), action });
      if (result.kind === "failed" && result.reason !== RECOVERY_COPY_CANCELLED) throw new Error(result.reason);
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
      {canSaveCopy && <Button {...button("save-recovery-copy")}>{t.saveRecoveryCopy()}</Button>}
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
