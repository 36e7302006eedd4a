import { useEffect, useState } from "react";
import type { ModelConfig } from "../../../../shared/conversation/index.ts";
import { Button, type Column, EmptyState, Table } from "../../../ui-kit/index.ts";
import { AlertBar } from "../../notices/index.ts";
import { ListScreen, NotLoaded } from "../../screen-kit/index.ts";
import { loadModels, useModels } from "../model-list.ts";
import { forgetTests, ModelLabelsCell, ModelNameCell, ModelProviderCell, ModelRowActions } from "./model-cells.tsx";
import { ModelForm } from "./model-form.tsx";
import { t, whyKeysDontPersist } from "./texts.ts";

function ModelTable({ onEdit }: { readonly onEdit: (model: ModelConfig) => void }) {
  const { models, status } = useModels();
  if (status !== "ready") return <NotLoaded status={status} failure={t.loadFailed()} load={loadModels} />;
  const duplicates = findDuplicateModelNames(models);
  const columns: Column<ModelConfig>[] = [
    {
      id: "name",
      header: t.model(),
      cell: (model) => <ModelNameCell model={model} duplicateName={duplicates.has(model.name)} />,
    },
    { id: "provider", header: t.provider(), width: 164, cell: (model) => <ModelProviderCell model={model} /> },
    { id: "labels", header: t.labels(), width: 116, cell: (model) => <ModelLabelsCell model={model} /> },
    {
      id: "actions",
      header: t.actions(),
      width: 172,
      align: "end",
      cell: (model) => <ModelRowActions model={model} onEdit={() => onEdit(model)} />,
    },
  ];
  const empty = <EmptyState icon="model" title={t.none()} description={t.noneText()} />;
  return <Table label={t.title()} columns={columns} rows={models} rowKey={({ id }) => id} empty={empty} />;
}

export function ModelsScreen() {
  // Models on the person's own computer have no key that could be lost.
  const losesKeys = useModels(
    ({ keysPersist, models }) =>
      !keysPersist && models.some(({ apiKeySuffix, keyMissing }) => apiKeySuffix || keyMissing),
  );
  useEffect(() => forgetTests, []);
  const [form, setForm] = useState<{ readonly existing?: ModelConfig }>();
  const edit = (existing: ModelConfig) => setForm({ existing });
  const add = (
    <Button variant="primary" icon="add" onClick={() => setForm({})}>
      {t.add()}
    </Button>
  );
  return (
    <ListScreen title={t.title()} description={t.description()} actions={add} isWide>
      {losesKeys && <AlertBar mode="warning">{whyKeysDontPersist()}</AlertBar>}
      <ModelTable onEdit={edit} />
      {form && (
        <ModelForm key={form.existing?.id} existing={form.existing} onClose={() => setForm(undefined)} onEdit={edit} />
      )}
    </ListScreen>
  );
}

type Row = Pick<ModelConfig, "name" | "accountRef" | "serviceType">;

/** The names of models that exist in two accounts of the same service. */
function findDuplicateModelNames(rows: readonly Row[]): Set<string> {
  const isNamesake = (a: Row, b: Row) =>
    a.name === b.name && a.serviceType === b.serviceType && a.accountRef !== b.accountRef;
  return new Set(rows.filter((row) => rows.some((other) => isNamesake(row, other))).map(({ name }) => name));
}
