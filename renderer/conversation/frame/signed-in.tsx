import { type ReactNode, Suspense, useEffect } from "react";
import { followAgents } from "../agents/index.ts";
import { followAttachmentDrafts } from "../attachments/index.ts";
import { useDistributionPolicy } from "../backend-access/index.ts";
import { stopAll } from "../base/index.ts";
import { followBrowserTabs } from "../browser/index.ts";
import { followConversations } from "../chat/index.ts";
import { followDrafts, followInputHistory } from "../composer/index.ts";
import { isDesktopApp } from "../desktop/index.ts";
import { followOwnDocuments } from "../documents/index.ts";
import { followConnectors, followSkillEvolution } from "../extensions/index.ts";
import { followInteractions } from "../interactions/index.ts";
import { followModels } from "../models/index.ts";
import { followPanels, LastingContents } from "../panel/index.ts";
import { followDesktopPet } from "../pet/index.ts";
import { announceScheduleFailures } from "../schedule/index.ts";
import { PageLoadingFallback } from "../screen-kit/index.ts";
import { checkSession } from "../session/index.ts";
import { followGovernance } from "../settings/index.ts";
import { Sidebar } from "../sidebar/index.ts";
import { followSlides } from "../slides/index.ts";
import { connectSocket } from "../socket/index.ts";
import { followDocumentSession } from "../spaces/index.ts";
import { followTeamRuns } from "../teams/index.ts";
import { followThreads } from "../threads/index.ts";
import { followWorkbooks } from "../workbooks/index.ts";
import styles from "./frame.module.css";
import { TroubleBars } from "./trouble-bars.tsx";

/** Starts everything that runs while someone is signed in. */
function followBackend(): () => void {
  return stopAll([
    followThreads(),
    followModels(),
    followAgents(),
    followTeamRuns(),
    followConversations(),
    followInteractions(),
    followDrafts(),
    followInputHistory(),
    followPanels(),
    followAttachmentDrafts(),
    followConnectors(),
    followSkillEvolution(),
    announceScheduleFailures(),
    followSlides(),
    followWorkbooks(),
    followOwnDocuments(),
    followBrowserTabs(),
    followDocumentSession(),
    followDesktopPet(),
    followGovernance(),
    connectSocket(checkSession),
  ]);
}

/** Wraps every screen behind the `LoginGuard`. */
export function SignedIn({ children }: { readonly children: ReactNode }) {
  useEffect(followBackend, []);
  const policy = useDistributionPolicy(({ status }) => status);
  const knowsEdition = policy === "loaded" || (policy === "failed" && isDesktopApp());
  if (!knowsEdition) return <PageLoadingFallback />;
  return (
    <>
      <AppLayoutShell>{children}</AppLayoutShell>
      <LastingContents />
    </>
  );
}

/** The layout of every screen for signed-in people. */
function AppLayoutShell({ children }: { readonly children: ReactNode }) {
  return (
    <div className={styles.frame}>
      <Sidebar />
      <main className={styles.column} data-chat-drop-scope="">
        <TroubleBars />
        <div className={styles.screen}>
          <Suspense fallback={<PageLoadingFallback />}>{children}</Suspense>
        </div>
      </main>
    </div>
  );
}
