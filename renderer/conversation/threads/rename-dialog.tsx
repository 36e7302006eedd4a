import { useState } from "react";
import { THREAD_TITLE_MAX_LENGTH } from "../../../shared/conversation/index.ts";
import { Dialog, Field, TextInput } from "../../ui-kit/index.ts";
import { t } from "./texts.ts";

export function RenameDialog(props: { readonly title: string; readonly close: (title: string | undefined) => void }) {
  const [title, setTitle] = useState(props.title);
  return (
    <Dialog
      title={t.renameTitle()}
      submitDisabled={!title.trim()}
      onClose={() => props.close(undefined)}
      onSubmit={() => props.close(title.trim())}
    >
      <Field label={t.name()}>
        <TextInput
          value={title}
          maxLength={THREAD_TITLE_MAX_LENGTH}
          onValueChange={setTitle}
          onFocus={(event) => event.target.select()}
        />
      </Field>
    </Dialog>
  );
}
