/** A problem report, as it is filled in and as it is sent. */
import { create } from "zustand";
import {
  API_FAILURES,
  type FeedbackMetadata,
  type ProblemType,
  ROUTES,
} from "../../../../shared/conversation/index.ts";
import { isRecord } from "../../../../shared/index.ts";
import { apiFetch } from "../../backend-access/index.ts";
import type { WishPicture } from "../../wishes/index.ts";
import { t } from "./texts.ts";

interface FeedbackDraft {
  readonly feedbackType: ProblemType;
  readonly description: string;
  readonly contactInfo: string;
  readonly attachAppLogs: boolean;
  readonly screenshots: readonly WishPicture[];
}

const BLANK: FeedbackDraft = {
  feedbackType: "malfunction",
  description: "",
  contactInfo: "",
  attachAppLogs: false,
  screenshots: [],
};

/** The unsent report. It is kept when the form is closed, so that the person can look something up. */
export const useFeedbackDraft = create<FeedbackDraft>(() => BLANK);

export const isFilledIn = ({ description }: FeedbackDraft) => description.trim() !== "";

function send(name: "saveFeedbackDraft" | "submitProblemFeedback", draft: FeedbackDraft): Promise<Response> {
  const metadata: FeedbackMetadata = {
    schemaVersion: 1,
    type: draft.feedbackType,
    description: draft.description.trim(),
    contact: draft.contactInfo.trim(),
    includeAppLogs: draft.attachAppLogs,
  };
  const body = new FormData();
  body.set("metadata", JSON.stringify(metadata));
  for (const { file } of draft.screenshots) if (file) body.append("screenshots", file);
  const { method, path } = ROUTES[name];
  return apiFetch(path, { method, body });
}

export async function saveFeedbackDraft(draft: FeedbackDraft): Promise<void> {
  const { ok, status } = await send("saveFeedbackDraft", draft);
  if (!ok) throw new Error(`The draft of a report was answered with ${status}`);
}

type FeedbackOutcome =
  | { readonly isSent: true; readonly feedbackId: string }
  | { readonly isSent: false; readonly title: string; readonly text: string };

const UNAVAILABLE = [502, 503, 504];

export async function submitProblemFeedback(draft: FeedbackDraft): Promise<FeedbackOutcome> {
  let response: Response;
  try {
    response = await send("submitProblemFeedback", draft);
  } catch {
    return { isSent: false, title: t.unavailable(), text: t.notReady() };
  }
  const answer: unknown = await response.json().catch(() => undefined);
  const { feedbackId, error } = isRecord(answer) ? answer : {};
  if (response.status === 202) {
    useFeedbackDraft.setState(BLANK);
    return { isSent: true, feedbackId: typeof feedbackId === "string" ? feedbackId : "" };
  }
  const isUnavailable = UNAVAILABLE.includes(response.status);
  const known = Object.entries(API_FAILURES).find(([code]) => code === error);
  return {
    isSent: false,
    title: isUnavailable ? t.unavailable() : t.failed(),
    text: known?.[1][1] ?? (isUnavailable ? t.unavailableText() : t.notSent()),
  };
}
