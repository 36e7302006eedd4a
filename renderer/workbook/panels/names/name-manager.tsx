import { useState } from "react";
import { Button, Dialog, defineMessages, Field, Table, TextInput } from "../../../ui-kit/index.ts";
import { useRangePicker } from "../../dialogs/index.ts";
import type { ViewContext } from "../../view/index.ts";
import type { DefinedNameEntry, DefinedNamesList, NameEdit } from "./defined-names.ts";
import styles from "./name-manager.module.css";

const t = defineMessages({
  title: ["名称管理器", "Name Manager"],
  newName: ["新建名称", "New Name"],
  editName: ["编辑名称", "Edit Name"],
  name: ["名称", "Name"],
  reference: ["引用位置", "Refers to"],
  scope: ["范围", "Scope"],
  add: ["新建…", "New…"],
  edit: ["编辑…", "Edit…"],
  remove: ["删除", "Delete"],
  close: ["关闭", "Close"],
  ofSheet: [
    "这个名称只属于一张工作表，在这里只能查看。",
    "This name belongs to one sheet. It can only be looked at here.",
  ],
  empty: [
    "还没有名称。给常用的区域起个名字，就能在公式里直接使用。",
    "No names yet. Name a range to use it in formulas.",
  ],
});

interface NameManagerProps {
  readonly context: ViewContext;
  readonly list: () => DefinedNamesList;
  /** Applies a change. Returns an error message, or null. */
  readonly apply: (edit: NameEdit) => string | null;
  /** The initial reference of a new name. */
  readonly selection: string;
  /** Whether the dialog opens with the form for a new name. */
  readonly adding?: boolean;
  readonly onClose: () => void;
}

const keyOf = ({ name, scopeSheetId }: DefinedNameEntry) => `${scopeSheetId ?? ""}!${name}`;

type Form = { readonly entry?: DefinedNameEntry; readonly name: string; readonly ref: string };

export function NameManager({ context, list, apply, selection, adding, onClose }: NameManagerProps) {
  const [names, setNames] = useState(() => list().names);
  const [chosen, setChosen] = useState<DefinedNameEntry>();
  const [error, setError] = useState<string | null>(null);
  const [form, setForm] = useState<Form | undefined>(adding ? { name: "", ref: selection } : undefined);
  const { picker, rangeField } = useRangePicker(context);
  const selected = names.find((entry) => chosen && keyOf(entry) === keyOf(chosen));
  const isOfSheet = selected !== undefined && selected.scopeSheetId !== null;
  const current = isOfSheet ? undefined : selected;

  function run(edit: NameEdit): boolean {
    const failure = apply(edit);
    setError(failure);
    setNames(list().names);
    return failure === null;
  }
  function submit({ entry, name, ref }: Form) {
    const edit: NameEdit = entry
      ? { kind: "update", name: name.trim(), ref, originalName: entry.name, scopeSheetId: entry.scopeSheetId }
      : { kind: "add", name: name.trim(), ref, sheetId: null };
    if (!run(edit)) return;
    if (adding) onClose();
    else setForm(undefined);
  }
  function startEdit(entry: DefinedNameEntry) {
    setError(null);
    setForm({ entry, name: entry.name, ref: entry.ref });
  }

  if (picker) return picker;
  if (form)
    return (
      <Dialog
        title={form.entry ? t.editName() : t.newName()}
        width={420}
        onClose={() => (adding ? onClose() : setForm(undefined))}
        onSubmit={() => submit(form)}
        submitDisabled={!form.name.trim() || !form.ref.trim()}
      >
        <Field label={t.name()}>
          <TextInput
            autoFocus
            value={form.name}
            spellCheck={false}
            onValueChange={(name) => setForm({ ...form, name })}
          />
        </Field>
        <Field label={t.reference()} error={error ?? undefined}>
          {rangeField({ label: t.reference(), value: form.ref, onChange: (ref) => setForm({ ...form, ref }) })}
        </Field>
      </Dialog>
    );
  return (
    <Dialog
      title={t.title()}
      width={560}
      onClose={onClose}
      footer={
        <>
          <Button onClick={() => setForm({ name: "", ref: selection })}>{t.add()}</Button>
          <Button disabled={!current} onClick={() => current && startEdit(current)}>
            {t.edit()}
          </Button>
          <Button
            disabled={!current}
            onClick={() => {
              if (current && run({ kind: "remove", name: current.name, scopeSheetId: current.scopeSheetId }))
                setChosen(undefined);
            }}
          >
            {t.remove()}
          </Button>
          <Button variant="primary" onClick={onClose}>
            {t.close()}
          </Button>
        </>
      }
    >
      <Table
        label={t.title()}
        columns={[
          { id: "name", header: t.name(), width: 150, cell: ({ name }) => name },
          { id: "ref", header: t.reference(), cell: ({ ref }) => ref },
          { id: "scope", header: t.scope(), width: 100, cell: ({ scopeLabel }) => scopeLabel },
        ]}
        rows={names}
        rowKey={keyOf}
        selectedKey={chosen && keyOf(chosen)}
        onRowClick={setChosen}
        empty={<p className={styles.empty}>{t.empty()}</p>}
        className={styles.list}
      />
      {isOfSheet && <p>{t.ofSheet()}</p>}
      {error && <p role="alert">{error}</p>}
    </Dialog>
  );
}
