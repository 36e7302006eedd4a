import { useRef, useState } from "react";
import { PROBLEM_TYPES } from "../../../../shared/conversation/index.ts";
import { runUnobserved } from "../../../../shared/index.ts";
import { Checkbox, Dialog, Field, Select, TextArea, TextInput, toast } from "../../../ui-kit/index.ts";
import { PicturesField } from "../../wishes/index.ts";
import { isFilledIn, saveFeedbackDraft, submitProblemFeedback, useFeedbackDraft } from "./feedback.ts";
import { t } from "./texts.ts";

const ERROR_MS = 5000;

interface FeedbackFormProps {
  /** Is called with the report's number, or an empty text if nothing was sent. */
  readonly onClose: (feedbackId: string) => void;
}

export function FeedbackForm({ onClose }: FeedbackFormProps) {
  const draft = useFeedbackDraft();
  const { setState: enter } = useFeedbackDraft;
  const [wasTried, setTried] = useState(false);
  const textBox = useRef<HTMLTextAreaElement>(null);
  const [isSubmitting, setSubmitting] = useState(false);

  async function submit() {
    setTried(true);
    if (!isFilledIn(draft)) return textBox.current?.focus();
    setSubmitting(true);
    const outcome = await submitProblemFeedback(draft);
    setSubmitting(false);
    if (!outcome.isSent) return toast(outcome.text, { title: outcome.title, tone: "error", duration: ERROR_MS });
    toast(t.sentText(), { title: t.sent(), tone: "success", duration: 3000 });
    onClose(outcome.feedbackId);
  }
  function leave() {
    if (isSubmitting) return;
    if (isFilledIn(draft)) runUnobserved(() => saveFeedbackDraft(draft));
    onClose("");
  }
  return (
    <Dialog
      title={t.title()}
      width={560}
      submitLabel={t.submit()}
      busy={isSubmitting}
      onSubmit={submit}
      onClose={leave}
    >
      <Field label={t.type()}>
        <Select
          value={draft.feedbackType}
          options={PROBLEM_TYPES.map((value) => ({ value, label: t[value]() }))}
          onChange={(feedbackType) => enter({ feedbackType })}
        />
      </Field>
      <Field label={t.description()} error={wasTried && !isFilledIn(draft) ? t.needsDescription() : undefined}>
        <TextArea
          ref={textBox}
          rows={6}
          placeholder={t.descriptionHint()}
          value={draft.description}
          onValueChange={(description) => enter({ description })}
        />
      </Field>
      <Field label={t.screenshots()}>
        <PicturesField
          wishId={undefined}
          pictures={draft.screenshots}
          onChange={(change) => enter(({ screenshots }) => ({ screenshots: change(screenshots) }))}
        />
      </Field>
      <Field label={t.contact()}>
        <TextInput
          placeholder={t.contactHint()}
          value={draft.contactInfo}
          onValueChange={(contactInfo) => enter({ contactInfo })}
        />
      </Field>
      <Checkbox
        label={t.appLogs()}
        checked={draft.attachAppLogs}
        onChange={(attachAppLogs) => enter({ attachAppLogs })}
      />
    </Dialog>
  );
}
