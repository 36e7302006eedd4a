import { useEffect } from "react";
import type { SuggestedPrompt } from "./actions.ts";
import {
  type CreationAction,
  type CreationChoice,
  chooseForCreation,
  OPTIONS_OF,
  useCreationChoice,
} from "./creation-choice.ts";
import { OPTION_TABLES } from "./creation-options.ts";
import { OptionPicker } from "./option-picker.tsx";
import { forgetReferences, referTo } from "./reference-images.ts";
import { TemplatePicker } from "./template-picker.tsx";

interface CreationOptionsProps {
  readonly draftId: string;
  readonly action: CreationAction;
  readonly onChange: (change: CreationChoice) => void;
  readonly onPrompt: (prompt: SuggestedPrompt) => void;
}

export function CreationOptions({ draftId, action, onChange, onPrompt }: CreationOptionsProps) {
  const choice = useCreationChoice(draftId);
  return (
    <>
      {OPTIONS_OF[action].map((kind) => (
        <OptionPicker
          key={kind}
          table={OPTION_TABLES[kind]}
          chosenId={choice[kind]}
          onChoose={(id) => onChange({ [kind]: id })}
        />
      ))}
      {action === "音乐生成" ? (
        <MusicTemplate draftId={draftId} onChange={onChange} />
      ) : (
        <PosterTemplate draftId={draftId} onPrompt={onPrompt} />
      )}
    </>
  );
}

/** Lets the person pick a template for a poster, which brings a prompt and reference pictures. */
function PosterTemplate({ draftId, onPrompt }: Pick<CreationOptionsProps, "draftId" | "onPrompt">) {
  useEffect(() => () => forgetReferences(draftId), [draftId]);
  return (
    <TemplatePicker
      category="创意海报"
      onChoose={(template) => {
        if (!template) return;
        onPrompt(template);
        void referTo(draftId, template);
      }}
    />
  );
}

/** Lets the person pick a template for music. It is only an option, and doesn't change the text. */
function MusicTemplate({ draftId, onChange }: Pick<CreationOptionsProps, "draftId" | "onChange">) {
  const { musicTemplate } = useCreationChoice(draftId);
  useEffect(() => () => chooseForCreation(draftId, { musicTemplate: undefined }), [draftId]);
  return (
    <TemplatePicker
      category="音乐生成"
      chosen={musicTemplate}
      onChoose={(template) => onChange({ musicTemplate: template?.title })}
    />
  );
}
