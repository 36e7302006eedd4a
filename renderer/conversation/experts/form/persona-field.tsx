import { useLayoutEffect, useRef, useState } from "react";
import { EXPERT_PERSONA_MAX_LENGTH } from "../../../../shared/conversation/index.ts";
import { Field, Icon, IconButton, TextArea } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./form.module.css";
import { PERSONA_TEMPLATES } from "./persona-templates.ts";

const TEMPLATE_WIDTH = 168;
const GAP = 8;

/** Shows as many templates at once as there is room for. */
function TemplatePicker({ onPick }: { readonly onPick: (text: string) => void }) {
  const row = useRef<HTMLUListElement>(null);
  const [{ size, page }, setPages] = useState({ size: 1, page: 0 });
  const pages = Math.max(1, Math.ceil(PERSONA_TEMPLATES.length / size));
  useLayoutEffect(() => {
    const element = row.current;
    if (!element) return;
    const observer = new ResizeObserver(() => {
      const next = Math.max(1, Math.floor((element.clientWidth + GAP) / (TEMPLATE_WIDTH + GAP)));
      // When the window's size changes, the first visible template stays visible.
      setPages((old) => (next === old.size ? old : { size: next, page: Math.floor((old.page * old.size) / next) }));
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  const turn = (by: number) => setPages((old) => ({ ...old, page: old.page + by }));
  return (
    <div className={styles.templates}>
      <IconButton icon="chevronLeft" label={t.previous()} disabled={page === 0} onClick={() => turn(-1)} />
      <ul ref={row} aria-label={t.templates()} className={styles.row}>
        {PERSONA_TEMPLATES.slice(page * size, (page + 1) * size).map(({ id, icon, name, summary, text }) => (
          <li key={id}>
            <button type="button" className={styles.template} onClick={() => onPick(text)}>
              <Icon name={icon} />
              <span>{name}</span>
              <small>{summary}</small>
            </button>
          </li>
        ))}
      </ul>
      <IconButton icon="chevronRight" label={t.next()} disabled={page >= pages - 1} onClick={() => turn(1)} />
    </div>
  );
}

interface PersonaFieldProps {
  readonly value: string;
  readonly onChange: (persona: string) => void;
}

export function PersonaField({ value, onChange }: PersonaFieldProps) {
  const editor = useRef<HTMLTextAreaElement>(null);
  const [applied, setApplied] = useState(0);
  // The template's text was added at the end, so the field scrolls there.
  useLayoutEffect(() => {
    if (applied > 0) editor.current?.scrollTo({ top: editor.current.scrollHeight });
  }, [applied]);
  function apply(text: string) {
    const written = value.trim();
    onChange((written ? `${written}\n\n${text}` : text).slice(0, EXPERT_PERSONA_MAX_LENGTH));
    setApplied(applied + 1);
  }
  return (
    <>
      <Field label={t.templates()}>
        <TemplatePicker onPick={apply} />
      </Field>
      <Field label={t.personaLabel()} hint={`${value.length}/${EXPERT_PERSONA_MAX_LENGTH}`}>
        <TextArea
          ref={editor}
          rows={7}
          maxLength={EXPERT_PERSONA_MAX_LENGTH}
          placeholder={t.personaHint()}
          value={value}
          onValueChange={onChange}
        />
      </Field>
    </>
  );
}
