import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { classNames, defineMessages } from "../../ui-kit/index.ts";
import { api } from "../editor/index.ts";
import "./ai-editing-overlay.css";

const t = defineMessages({ editing: ["AI 正在编辑", "AI is editing"] });

/** How long the overlay outlasts an edit. An agent pauses between its edits, and the overlay should not flicker. */
const SWITCH_OFF_DELAY_MS = 700;

const activity = createStore(() => false);

/**
 * Shows the overlay while an agent is editing. This has to begin before the view reports that it is ready: right after
 * that, the view is told of an agent that is already at work.
 */
export function followAiEditing(): void {
  let switchOff: number | undefined;
  const setActive = (active: boolean, delay = 0) => {
    clearTimeout(switchOff);
    if (delay === 0) activity.setState(active);
    else switchOff = window.setTimeout(() => activity.setState(active), delay);
  };
  api.onOpened(() => setActive(false));
  api.onEvent((event) => {
    if (event.kind === "resync-required") setActive(false);
    if (event.kind !== "ai-editing-changed") return;
    setActive(event.payload.active, event.payload.active ? 0 : SWITCH_OFF_DELAY_MS);
  });
}

function useAiEditingActive(): boolean {
  return useStore(activity);
}

export function AiEditingOverlay() {
  const active = useAiEditingActive();
  return (
    <div className={classNames("pptx-ai-editing", active && "is-active")} aria-hidden={!active}>
      <div className="pptx-ai-editing__border" />
      {active && (
        <div className="pptx-ai-editing__badge" role="status" aria-live="polite">
          <svg width="14" height="14" viewBox="0 0 20 20" fill="currentColor" aria-hidden="true">
            <polygon points="9,1.5 11.3,7.7 17.5,10 11.3,12.3 9,18.5 6.7,12.3 0.5,10 6.7,7.7" />
            <polygon points="16,0 17,3 20,4 17,5 16,8 15,5 12,4 15,3" />
          </svg>
          {t.editing()}
          <span className="pptx-ai-editing__dot" aria-hidden="true" />
        </div>
      )}
    </div>
  );
}
