import { useRef, useState } from "react";
import { WISH_TYPES } from "../../../shared/conversation/index.ts";
import { Dialog, Field, Select, TextArea, TextInput } from "../../ui-kit/index.ts";
import { t } from "./texts.ts";
import { BLANK_WISH, problemsOf, submitWishForm, type WishFormState, wishFormOf } from "./wish-draft.ts";
import { PicturesField } from "./wish-pictures.tsx";
import type { WishRecord } from "./wish-record.ts";

interface WishFormProps {
  /** The wish to change. Without it, a new one is created. */
  readonly wish: WishRecord | undefined;
  readonly onClose: () => void;
  readonly onSuccess: () => void;
}

export function WishForm({ wish, onClose, onSuccess }: WishFormProps) {
  const [initial] = useState(() => (wish ? wishFormOf(wish) : BLANK_WISH));
  const [form, setForm] = useState(initial);
  const [wasSubmitted, setSubmitted] = useState(false);
  const [isSubmitting, setSubmitting] = useState(false);
  const titleBox = useRef<HTMLInputElement>(null);
  const textBox = useRef<HTMLTextAreaElement>(null);

  const problems = problemsOf(form);
  const shown = wasSubmitted ? problems : {};
  const enter = (change: Partial<WishFormState>) => setForm((before) => ({ ...before, ...change }));
  async function submit() {
    setSubmitted(true);
    if (problems.title) titleBox.current?.focus();
    else if (problems.description && !problems.type) textBox.current?.focus();
    if (Object.values(problems).some(Boolean)) return;
    setSubmitting(true);
    const isSent = await submitWishForm(form, wish);
    setSubmitting(false);
    if (isSent) onSuccess();
  }

  return (
    <Dialog
      title={wish ? t.editTitle() : t.create()}
      width={560}
      submitLabel={wish ? t.save() : t.publish()}
      busy={isSubmitting}
      onSubmit={submit}
      isChanged={form !== initial}
      onClose={() => isSubmitting || onClose()}
    >
      <Field label={t.wishTitle()} error={shown.title}>
        <TextInput
          ref={titleBox}
          autoComplete="off"
          placeholder={t.wishTitleHint()}
          value={form.title}
          onValueChange={(title) => enter({ title })}
        />
      </Field>
      <Field label={t.type()} error={shown.type}>
        <Select
          value={form.type}
          placeholder={t.chooseType()}
          options={WISH_TYPES.map((value) => ({ value, label: t[value]() }))}
          onChange={(type) => enter({ type })}
        />
      </Field>
      <Field label={t.wishText()} error={shown.description}>
        <TextArea
          ref={textBox}
          rows={6}
          placeholder={t.wishTextHint()}
          value={form.description}
          onValueChange={(description) => enter({ description })}
        />
      </Field>
      <Field label={t.pictures()}>
        <PicturesField
          wishId={wish?.id}
          pictures={form.pictures}
          onChange={(change) => setForm((before) => ({ ...before, pictures: change(before.pictures) }))}
        />
      </Field>
    </Dialog>
  );
}
