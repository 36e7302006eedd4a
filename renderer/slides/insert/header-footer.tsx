/** The date, the footer and the number at the foot of the slides. */
import { useState } from "react";
import type { SlidesResult } from "../../../pptx-runtime/contract/index.ts";
import { updatingDates } from "../../../pptx-runtime/render/portable.ts";
import { compact } from "../../../shared/index.ts";
import {
  Button,
  Checkbox,
  currentLanguage,
  Dialog,
  defineMessages,
  Select,
  showDialog,
  TextInput,
} from "../../ui-kit/index.ts";
import { api, type EditorCommand, ON_SLIDE, selectedSlideIndices, trackEdit } from "../editor/index.ts";
import { hasFooters, inTurn } from "../whole-slides/index.ts";
import styles from "./insert.module.css";

const t = defineMessages({
  headerFooter: ["页眉和页脚", "Header & Footer"],
  note: ["在幻灯片底部显示日期、页脚和幻灯片编号。", "Shows the date, a footer and the slide number on the slides."],
  date: ["日期", "Date"],
  dateForm: ["日期的写法", "Form of the date"],
  updating: ["自动更新：{date}", "Updates itself: {date}"],
  fixed: ["固定日期", "Fixed date"],
  fixedDate: ["固定的日期", "The fixed date"],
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
  /** Closes the dialog. The choice is null if nothing is to change. */
  readonly close: (choice: (Choice & { readonly isForAll: boolean }) | null) => void;
}

const FIXED = "fixed";

/** The ways to write today's date, and the one that the slide has if it is another. */
function datesToChoose({ date, dateField }: Choice): { readonly field: string; readonly text: string }[] {
  const known = updatingDates(currentLanguage(), new Date());
  const isOther = date !== null && dateField !== undefined && !known.some(({ field }) => field === dateField);
  return isOther ? [{ field: dateField, text: date }, ...known] : known;
}

function HeaderFooterDialog({ initial, close }: HeaderFooterDialogProps) {
  const [dates] = useState(() => datesToChoose(initial));
  const [form, setForm] = useState({
    ...initial,
    date: { isShown: initial.date !== null, text: initial.date ?? new Date().toLocaleDateString(currentLanguage()) },
    // By default, a new date updates itself, as in other programs.
    dateForm: initial.dateField ?? (initial.date === null ? dates[0]?.field : undefined) ?? FIXED,
    footer: { isShown: initial.footer !== null, text: initial.footer ?? "" },
  });
  const change = (changes: Partial<typeof form>) => setForm({ ...form, ...changes });
  const finish = (isForAll: boolean) => {
    const textOf = ({ isShown, text }: typeof form.date) => (isShown && text.trim()) || null;
    const { slideNum, notOnFirst } = form;
    const updating = dates.find(({ field }) => field === form.dateForm);
    const date = updating && form.date.isShown ? updating.text : textOf(form.date);
    const dateField = date === null ? undefined : updating?.field;
    close(compact({ slideNum, notOnFirst, date, dateField, footer: textOf(form.footer), isForAll }));
  };
  return (
    <Dialog
      title={t.headerFooter()}
      submitLabel={t.applyToAll()}
      onSubmit={() => finish(true)}
      onClose={() => close(null)}
      footer={<Button onClick={() => finish(false)}>{t.applyToSelected()}</Button>}
    >
      <div className={styles.switchedText}>
        <Checkbox
          label={t.date()}
          checked={form.date.isShown}
          onChange={(isShown) => change({ date: { ...form.date, isShown } })}
        />
        <Select
          label={t.dateForm()}
          value={form.dateForm}
          options={[
            ...dates.map(({ field, text }) => ({ value: field, label: t.updating({ date: text }) })),
            { value: FIXED, label: t.fixed() },
          ]}
          onChange={(dateForm) => change({ dateForm, date: { ...form.date, isShown: true } })}
        />
        {form.dateForm === FIXED && (
          <TextInput
            className={styles.below}
            label={t.fixedDate()}
            value={form.date.text}
            onValueChange={(text) => change({ date: { isShown: text !== "", text } })}
          />
        )}
      </div>
      <div className={styles.switchedText}>
        <Checkbox
          label={t.footer()}
          checked={form.footer.isShown}
          onChange={(isShown) => change({ footer: { ...form.footer, isShown } })}
        />
        <TextInput
          label={t.footer()}
          value={form.footer.text}
          onValueChange={(text) => change({ footer: { isShown: text !== "", text } })}
        />
      </div>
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
      // If the first slide has none of these but the second has, the first was left out on purpose.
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
