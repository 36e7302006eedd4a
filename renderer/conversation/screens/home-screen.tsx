/** The screen for beginning a conversation. Its thread is created when the first message is sent. */
import { useRef } from "react";
import { DEFAULT_AGENT_ID } from "../../../shared/conversation/index.ts";
import { AgentAvatar, useAgent } from "../agents/index.ts";
import { navigateTo, PATHS, threadPath, usePath } from "../base/index.ts";
import { followThread, NEW_THREAD, type OutgoingMessage, sendThreadMessage } from "../chat/index.ts";
import {
  Composer,
  chooseAddressee,
  chooseWorkspace,
  moveDraft,
  settledWorkspace,
  useChosenWorkspace,
  useSummonedAgentId,
} from "../composer/index.ts";
import { editsDocuments, StartDocuments } from "../documents/index.ts";
import { HomeGallery } from "../inspiration/index.ts";
import { useModels } from "../models/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { createThread, findThread } from "../threads/index.ts";
import { EventCard } from "./event-card.tsx";
import { useGreeting } from "./greeting.ts";
import { agentOfMode, HomeModeTabs, modeOf } from "./home-mode-tabs.tsx";
import { TourOffer } from "./onboarding/index.ts";
import styles from "./screens.module.css";
import { t } from "./texts.ts";

export function HomeScreen() {
  const hasNoModel = useModels(({ models, status }) => status === "ready" && models.length === 0);
  const greeting = useGreeting();
  const summoned = useAgent(useSummonedAgentId());
  const speaker = useAgent(summoned?.id ?? DEFAULT_AGENT_ID);
  // The thread that was created. If sending has failed, or the person sends again right away, the next message goes to
  // the same thread.
  const made = useRef<{ readonly workspaceId: string | undefined; readonly thread: ReturnType<typeof createThread> }>(
    undefined,
  );

  async function begin(message: OutgoingMessage): Promise<boolean> {
    const workspaceId = await settledWorkspace();
    // The thread is listed in the sidebar, so the person may have deleted it since.
    const before = findThread((await made.current?.thread.catch(() => undefined))?.id);
    if (!before || before.deletedAt !== undefined || made.current?.workspaceId !== workspaceId)
      made.current = undefined;
    made.current ??= { workspaceId, thread: createThread({ workspaceId }) };
    const thread = await made.current.thread.catch((error) => {
      made.current = undefined;
      reportErrorToast(error, { fallbackTitle: t.createFailed() });
    });
    if (!thread) return false;
    followThread(thread.id);
    const sent = await sendThreadMessage(thread.id, message);
    // By now, the person may have chosen another one for their next conversation.
    if (sent && useChosenWorkspace.getState().id === workspaceId) chooseWorkspace(undefined);
    if (sent && usePath.getState() === PATHS.home) {
      // The person may have begun to type the next message.
      moveDraft(NEW_THREAD, thread.id);
      navigateTo(threadPath(thread.id));
    }
    return sent;
  }

  return (
    <div className={styles.home} data-attachment-host="">
      <TourOffer className={styles.tour} />
      <div className={styles.first}>
        <div className={styles.welcome}>
          <div className={styles.speaker}>
            {speaker && <AgentAvatar agent={speaker} size={56} />}
            {greeting && <p className={styles.greeting}>{greeting}</p>}
          </div>
          <h1>{t.homeTitle()}</h1>
          {summoned && <p className={styles.hint}>{t.summonedHint({ name: summoned.displayName })}</p>}
        </div>
        <HomeModeTabs
          value={modeOf(summoned?.id)}
          onChange={(mode) => chooseAddressee(NEW_THREAD, agentOfMode(mode))}
          onReselect={() => chooseAddressee(NEW_THREAD, agentOfMode(modeOf(summoned?.id)))}
        />
        <div className={styles.start}>
          <Composer onSend={begin} />
        </div>
        {editsDocuments() && (
          <div className={styles.without}>
            {hasNoModel && <p className={styles.hint}>{t.withoutModel()}</p>}
            <div className={styles.also}>
              <StartDocuments />
            </div>
          </div>
        )}
        <EventCard />
      </div>
      <HomeGallery productType={modeOf(summoned?.id) === "coding" ? "html" : undefined} />
    </div>
  );
}
