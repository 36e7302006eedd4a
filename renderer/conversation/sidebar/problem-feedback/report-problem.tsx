import { showDialog } from "../../../ui-kit/index.ts";

/** Opens the form for a problem report, which is loaded when it is first needed. */
export async function reportProblem(): Promise<void> {
  const { FeedbackForm } = await import("./feedback-form.tsx");
  const feedbackId = await showDialog<string>((close) => <FeedbackForm onClose={close} />);
  // With this number, the maker's support finds the report to which a log belongs.
  if (feedbackId) console.info("[ProblemFeedback] submitted", feedbackId);
}
