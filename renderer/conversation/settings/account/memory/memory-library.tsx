import { type ReactNode, useEffect, useState } from "react";
import { z } from "zod";
import type { RouteBody } from "../../../../../shared/conversation/index.ts";
import { Button, EmptyState, IconButton, SegmentedControl, Spinner, Switch } from "../../../../ui-kit/index.ts";
import { useOffers } from "../../../backend-access/index.ts";
import { storedState } from "../../../base/index.ts";
import { AlertBar } from "../../../notices/index.ts";
import { formatMoment, NotLoaded } from "../../../screen-kit/index.ts";
import { SettingsSection } from "../../settings-section.tsx";
import styles from "./memory.module.css";
import { changeMemory, forget, loadMemory, useMemory } from "./memory-store.ts";
import { t } from "./texts.ts";
import { followUpdate, updateMemory } from "./updating.ts";

const HINT_MS = 8000;

const useHintShown = storedState("quorvel-memory-hint-shown", z.boolean(), false);

function timeIn(text: string | null | undefined, say: (values: { time: string }) => string): string | undefined {
  const time = Date.parse(text ?? "");
  return Number.isNaN(time) ? undefined : say({ time: formatMoment(time) });
}

function Memories() {
  const { entries } = useMemory();
  if (entries.length === 0) return <EmptyState icon="brain" title={t.none()} description={t.noneText()} />;
  return (
    <ul aria-label={t.library()} className={styles.entries}>
      {entries.map(({ id, text }) => (
        <li key={id}>
          <span>{text}</span>
          <IconButton icon="delete" size="sm" label={t.forget()} onClick={() => forget(id)} />
        </li>
      ))}
    </ul>
  );
}

export function MemoryLibrary({ active }: { readonly active: boolean }): ReactNode {
  const { status, memory } = useMemory();
  const [view, setView] = useState<"library" | "governance">("library");
  const [isSaving, setSaving] = useState(false);
  const cloudMemory = useOffers("cloudMemory");
  const isRemembering = memory?.memory_extraction_enabled ?? false;
  const isUpdating = memory?.status === "updating";
  const { showHint } = useMemoryLibraryHint({
    activeTab: active ? "memoryLibrary" : "",
    memoryLibraryView: view,
    memoryEnabled: isRemembering,
    cloudMemory,
    modalOpen: true,
  });
  useEffect(() => {
    if (active) void loadMemory();
  }, [active]);
  useEffect(() => {
    if (active && isUpdating) followUpdate();
  }, [active, isUpdating]);
  async function change(wanted: RouteBody<"changeMemory">): Promise<void> {
    setSaving(true);
    await changeMemory(wanted);
    setSaving(false);
  }
  if (status !== "ready" || !memory)
    return <NotLoaded status={status === "failed" ? status : "loading"} failure={t.loadFailed()} load={loadMemory} />;

  return (
    <>
      <SegmentedControl
        label={t.view()}
        value={view}
        onChange={setView}
        className={styles.views}
        items={[
          { value: "library", label: t.library() },
          { value: "governance", label: t.governance() },
        ]}
      />
      {view === "governance" ? (
        <SettingsSection
          title={t.governing()}
          description={t.governingText()}
          action={
            <Switch
              aria-label={t.governing()}
              checked={memory.memory_governance_enabled}
              disabled={isSaving || !isRemembering}
              onChange={(on) => change({ memory_governance_enabled: on })}
            />
          }
        >
          <small className={styles.time}>
            {timeIn(memory.governance_update_at, t.governedAt) ?? t.neverGoverned()}
          </small>
        </SettingsSection>
      ) : (
        <>
          <SettingsSection
            title={t.extraction()}
            description={t.extractionText()}
            action={
              <Switch
                aria-label={t.extraction()}
                checked={isRemembering}
                disabled={isSaving}
                onChange={(on) => change({ memory_extraction_enabled: on })}
              />
            }
          />
          {isRemembering && (
            <SettingsSection
              title={t.updateTitle()}
              description={isUpdating ? t.updating() : (timeIn(memory.updated_at, t.updatedAt) ?? t.neverUpdated())}
              action={
                isUpdating ? (
                  <Spinner size={16} />
                ) : (
                  <Button icon="refresh" onClick={updateMemory}>
                    {t.update()}
                  </Button>
                )
              }
            />
          )}
          <Memories />
          {showHint && <AlertBar className={styles.hint}>{t.hint()}</AlertBar>}
        </>
      )}
    </>
  );
}

interface HintConditions {
  /** The tab of the settings that is open. */
  readonly activeTab: string;
  readonly memoryLibraryView: "library" | "governance";
  readonly memoryEnabled: boolean;
  readonly cloudMemory: boolean;
  readonly modalOpen: boolean;
}

/** Explains the memory library once, for a short while. */
function useMemoryLibraryHint(conditions: HintConditions): { readonly showHint: boolean } {
  const { activeTab, memoryLibraryView, memoryEnabled, cloudMemory, modalOpen } = conditions;
  const [showHint, setShown] = useState(false);
  const isThere =
    activeTab === "memoryLibrary" && memoryLibraryView !== "governance" && cloudMemory && memoryEnabled && modalOpen;
  useEffect(() => {
    if (!isThere || useHintShown.getState()) return;
    useHintShown.setState(true, true);
    setShown(true);
    const timer = setTimeout(setShown, HINT_MS, false);
    return () => {
      clearTimeout(timer);
      setShown(false);
    };
  }, [isThere]);
  return { showHint };
}
