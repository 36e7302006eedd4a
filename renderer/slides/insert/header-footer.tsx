/** The date, the footer and the number at the foot of the slides. */
import { useState } from "react";
import type { SlidesResult } from "../../../pptx-runtime/src/shared/index.ts";
import {
  Button,
  Checkbox,
  currentLanguage,
  Dialog,
  defineMessages,
  showDialog,
  TextInput,
} from "../../ui-kit/index.ts";
import { api, type EditorCommand, ON_SLIDE, selectedSlideIndices, trackEdit } from "../editor/index.ts";
import { hasFooters, inTurn } from "../slides/index.ts";
import styles from "./insert.module.css";

const t = defineMessages({
  headerFooter: ["页眉和页脚", "Header & Footer"],
  note: ["在幻灯片底部显示日期、页脚和幻灯片编号。", "Shows the date, a footer and the slide number on the slides."],
  date: ["日期", "Date"],
  footer: ["页脚", "Footer"],
  slideNumber: ["幻灯片编号", "Slide number"],
  notOnFirst: ["首页不显示", "Don't show on the first slide"],
  applyToSelected: ["应用到所选幻灯片", "Apply to Selected Slides"],
  applyToAll: ["全部应用", "Apply to All"],
});

type HeaderFooter = SlidesResult<"getHeaderFooter">;

interface Choice extends HeaderFooter {
  readonly notOnFirst: boolean;
}

interface HeaderFooterDialogProps {
  readonly initial: Choice;
  /** Null when nothing is to change. */
  readonly close: (choice: (Choice & { readonly isForAll: boolean }) | null) => void;
}

function HeaderFooterDialog({ initial, close }: HeaderFooterDialogProps) {
  const [form, setForm] = useState({
    ...initial,
    date: { isShown: initial.date !== null, text: initial.date ?? new Date().toLocaleDateString(currentLanguage()) },
    footer: { isShown: initial.footer !== null, text: initial.footer ?? "" },
  });
  const change = (changes: Partial<typeof form>) => setForm({ ...form, ...changes });
  const finish = (isForAll: boolean) => {
    const textOf = ({ isShown, text }: typeof form.date) => (isShown && text.trim()) || null;
    close({ ...form, date: textOf(form.date), footer: textOf(form.footer), isForAll });
  };
  const textRow = (name: "date" | "footer") => (
    <div className={styles.switchedText}>
      <Checkbox
        label={t[name]()}
        checked={form[name].isShown}
        onChange={(isShown) => change({ [name]: { ...form[name], isShown } })}
      />
      <TextInput
        label={t[name]()}
        value={form[name].text}
        onValueChange={(text) => change({ [name]: { isShown: text !== "", text } })}
      />
    </div>
  );
  return (
    <Dialog
      title={t.headerFooter()}
      submitLabel={t.applyToAll()}
      onSubmit={() => finish(true)}
      onClose={() => close(null)}
      footer={<Button onClick={() => finish(false)}>{t.applyToSelected()}</Button>}
    >
      {textRow("date")}
      {textRow("footer")}
      <Checkbox label={t.slideNumber()} checked={form.slideNum} onChange={(slideNum) => change({ slideNum })} />
      <Checkbox label={t.notOnFirst()} checked={form.notOnFirst} onChange={(notOnFirst) => change({ notOnFirst })} />
    </Dialog>
  );
}

export const editHeaderFooter: EditorCommand = {
  id: "insert.headerFooter",
  label: t.headerFooter,
  description: t.note,
  icon: "numbering",
  ...ON_SLIDE,
  async run() {
    const initial = await inTurn(async ({ current, slides }) => {
      const onCurrent = await api.getHeaderFooter(current);
      // A first slide without them among others that have them was left out on purpose.
      const others = current > 0 || slides.length === 1 ? onCurrent : await api.getHeaderFooter(1);
      return { ...others, notOnFirst: hasFooters(others) && !hasFooters(await api.getHeaderFooter(0)) };
    });
    const choice = await showDialog<Parameters<HeaderFooterDialogProps["close"]>[0]>((close) => (
      <HeaderFooterDialog initial={initial} close={close} />
    ));
    if (!choice) return;
    const { isForAll, ...wanted } = choice;
    await inTurn((state) => {
      const slideIndices = isForAll ? state.slides.map((_, index) => index) : selectedSlideIndices(state);
      return trackEdit(api.setHeaderFooter({ slideIndices, ...wanted }));
    });
  },
};
