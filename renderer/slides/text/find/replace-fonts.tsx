/** The dialog that replaces one typeface by another in the whole deck. */
import { useEffect, useState } from "react";
import { Dialog, defineMessages, Field, Select, showDialog } from "../../../ui-kit/index.ts";
import {
  api,
  type EditorCommand,
  editDeck,
  editor,
  FIT_WIDTH,
  ON_SLIDE,
  reportFailure,
  setStatus,
  settle,
} from "../../editor/index.ts";
import { installedFamilies, usedFamilies } from "../format/families.ts";
import { hasText, textSummary } from "../format/selected-text.ts";

const t = defineMessages({
  replaceFonts: ["替换字体", "Replace Fonts"],
  from: ["将字体", "Replace"],
  to: ["替换为", "With"],
  replace: ["替换", "Replace"],
  notNamed: [
    "没有文字指定使用“{from}”，它只是替代显示的字体。请选中文字后直接更改字体。",
    "No text asks for “{from}”; it only stands in for another font. Select the text and change its font instead.",
  ],
  replaced: ["已将“{from}”替换为“{to}”", "“{from}” replaced with “{to}”"],
});

interface Replacement {
  readonly from: string;
  readonly to: string;
}

interface ReplaceFontsDialogProps {
  /** The typeface of the selected text, if there is only one. */
  readonly family: string | undefined;
  readonly close: (choice: Replacement | null) => void;
}

function ReplaceFontsDialog({ family, close }: ReplaceFontsDialogProps) {
  const [used] = useState(usedFamilies);
  const [installed, setInstalled] = useState<readonly string[]>([]);
  const [{ from, to }, setChoice] = useState<Replacement>({ from: family ?? used[0] ?? "", to: "" });
  useEffect(() => void installedFamilies().then(setInstalled, reportFailure), []);
  // The deck's own typefaces come first, since people often want to reduce their number.
  const offered = [...new Set([...used, ...installed])].filter((name) => name !== from);
  const optionsOf = (names: readonly string[]) => names.map((value) => ({ value, label: value }));
  return (
    <Dialog
      title={t.replaceFonts()}
      width={400}
      submitLabel={t.replace()}
      submitDisabled={!offered.includes(to)}
      onSubmit={() => close({ from, to })}
      onClose={() => close(null)}
    >
      <Field label={t.from()}>
        <Select value={from} options={optionsOf(used)} onChange={(name) => setChoice({ from: name, to })} />
      </Field>
      <Field label={t.to()}>
        <Select value={to} options={optionsOf(offered)} onChange={(name) => setChoice({ from, to: name })} />
      </Field>
    </Dialog>
  );
}

export const replaceFonts: EditorCommand = {
  id: "text.replaceFonts",
  label: t.replaceFonts,
  icon: "font",
  ...ON_SLIDE,
  async run(state) {
    const family = hasText(state) ? textSummary(state).fontFamily : undefined;
    await settle();
    const choice = await showDialog<Replacement | null>((close) => (
      <ReplaceFontsDialog family={family} close={close} />
    ));
    if (!choice) return;
    const { from, to } = choice;
    const { documentKey } = editor.getState();
    const answer = await editDeck(() =>
      api.applyTheme({ name: to, colors: {}, typefaces: { [from]: to }, ...FIT_WIDTH }),
    );
    if (documentKey !== editor.getState().documentKey || !answer) return;
    if ("error" in answer) reportFailure(t.notNamed({ from }));
    else setStatus(t.replaced({ from, to }));
  },
};
