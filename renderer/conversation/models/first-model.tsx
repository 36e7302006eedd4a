/** Lets the person add their first model when they want to send something. The draft stays as it is meanwhile. */
import { useState } from "react";
import type { ModelConfig } from "../../../shared/conversation/index.ts";
import { defineMessages, later, showDialog } from "../../ui-kit/index.ts";
import { useModels } from "./model-list.ts";

const t = defineMessages({
  reason: [
    "Lumaro 靠 AI 模型来思考和写作，只需设置一次。写好的内容会保留。",
    "Lumaro thinks and writes with an AI model, which you set up once. What you wrote is kept.",
  ],
});

const ModelForm = later(async () => (await import("./page/model-form.tsx")).ModelForm);

function FirstModel({ onClose }: { readonly onClose: () => void }) {
  const [existing, edit] = useState<ModelConfig>();
  return <ModelForm key={existing?.id} existing={existing} reason={t.reason()} onClose={onClose} onEdit={edit} />;
}

export function hasNoModel(): boolean {
  const { models, status } = useModels.getState();
  return status === "ready" && models.length === 0;
}

/** Asks the person for a model, and returns whether there is one now. */
export async function addFirstModel(): Promise<boolean> {
  await showDialog((close) => <FirstModel onClose={close} />);
  return !hasNoModel();
}
