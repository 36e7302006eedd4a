import { useState } from "react";
import type { LinkTarget, RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { lineText } from "../../../pptx-runtime/render/portable.ts";
import { Button, Dialog, Field, RadioGroup, Select, TextInput } from "../../ui-kit/index.ts";
import { isShape, useEditor } from "../editor/index.ts";
import { normalizeAddress } from "./address.ts";
import { t } from "./texts.ts";

interface LinkDialogProps {
  readonly initial: LinkTarget | null;
  /** Sets the link. Null removes it. */
  readonly apply: (target: LinkTarget | null) => void;
  readonly close: () => void;
}

function slideLabel({ nodes }: RenderSlide, index: number): string {
  const title = nodes
    .filter(isShape)
    .find(
      ({ placeholder, decoration }) => !decoration && /title$/i.test(placeholder ?? "") && placeholder !== "subTitle",
    );
  const words = title?.text?.lines[0] && lineText(title.text.lines[0]);
  return words ? `${index + 1}. ${words}` : t.slideNumber({ page: index + 1 });
}

export function LinkDialog({ initial, apply, close }: LinkDialogProps) {
  const slides = useEditor((state) => state.slides);
  const [kind, setKind] = useState(initial?.kind ?? "url");
  const [typed, setTyped] = useState(initial?.kind === "url" ? initial.url : "");
  const [slideId, setSlideId] = useState(slides[initial?.kind === "slide" ? initial.slideIndex : 0]?.slideId ?? "");
  const [isRefused, setRefused] = useState(false);
  // Others may move or delete the slide while the dialog is open.
  const slideIndex = slides.findIndex((slide) => slide.slideId === slideId);

  function submit(): void {
    // An address that the file already had is left as it is.
    const url = initial?.kind === "url" && typed === initial.url ? typed : normalizeAddress(typed);
    if (kind === "slide") apply({ kind, slideIndex, slideId });
    else if (url) apply({ kind, url });
    else setRefused(true);
  }

  return (
    <Dialog
      title={initial ? t.edit() : t.insert()}
      onClose={close}
      onSubmit={submit}
      submitDisabled={kind === "slide" && slideIndex < 0}
      footer={initial && <Button onClick={() => apply(null)}>{t.remove()}</Button>}
    >
      <RadioGroup
        label={t.linkTo()}
        direction="row"
        value={kind}
        onChange={setKind}
        options={(["url", "slide"] as const).map((value) => ({ value, label: t[value]() }))}
      />
      {kind === "url" ? (
        <Field label={t.address()} error={isRefused ? t.badAddress() : undefined}>
          <TextInput
            autoFocus
            placeholder="https://"
            value={typed}
            onValueChange={(text) => {
              setTyped(text);
              setRefused(false);
            }}
          />
        </Field>
      ) : (
        <Field label={t.whichSlide()}>
          <Select
            value={slideId}
            onChange={setSlideId}
            options={slides.map((slide, index) => ({ value: slide.slideId ?? "", label: slideLabel(slide, index) }))}
          />
        </Field>
      )}
    </Dialog>
  );
}
