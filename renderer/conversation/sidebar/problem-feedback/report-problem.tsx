import { showDialog } from "../../../ui-kit/index.ts";

/** The form is loaded when first needed. */
export async function reportProblem(): Promise<void> {
  const { FeedbackForm } = await import("./feedback-form.tsx");
  const feedbackId = await showDialog<string>((close) => <FeedbackForm onClose={close} />);
  // By this number the maker's support finds the report that a log belongs to.
  if (feedbackId) console.info("[ProblemFeedback] submitted", feedbackId);
}
