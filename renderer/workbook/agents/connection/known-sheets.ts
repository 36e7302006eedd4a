import { ICommandService, type IDisposable } from "@univerjs/core";
import { InsertSheetMutation, RemoveSheetMutation, SetWorksheetNameMutation } from "@univerjs/sheets";
import type { LazyWorkbook } from "../../view/index.ts";
import { listSheets, openedFile, type WorkbookAccess } from "../reading/access.ts";

/** Which sheets agents believe the workbook to have. */
interface KnownSheets extends IDisposable {
  /** Describes how the person has changed the sheets since. The changes count as known afterwards. */
  tellChanged(): string | undefined;
  /** Takes the names by which agents knew the sheets when the workbook was last open. */
  recall(names: readonly string[]): void;
}

const CHANGES = [InsertSheetMutation.id, RemoveSheetMutation.id, SetWorksheetNameMutation.id];

export function watchSheets(access: WorkbookAccess): KnownSheets {
  const commands = access.view.gridRef.current?.univer.__getInjector().get(ICommandService);
  /** The known sheets' names by their ids. */
  let known = new Map<string, string>();
  let knownOf: LazyWorkbook | undefined;

  const present = () => new Map((listSheets(access)?.sheets ?? []).map(({ id, name }) => [id, name]));

  const watch = commands?.onCommandExecuted(({ id, params }) => {
    const state = openedFile(access);
    if (!CHANGES.includes(id) || !state?.flags.appliesPlan || state !== knownOf) return;
    const { subUnitId, sheet } = params as { readonly subUnitId?: string; readonly sheet?: { readonly id: string } };
    const changed = subUnitId ?? sheet?.id ?? "";
    const name = present().get(changed);
    if (name === undefined) known.delete(changed);
    else known.set(changed, name);
  });

  return {
    tellChanged() {
      const state = openedFile(access);
      const [before, now] = [known, present()];
      const isKnown = state !== undefined && state === knownOf;
      known = now;
      knownOf = state;
      if (!isKnown) return undefined;
      const changes = [
        ...[...before].flatMap(([id, name]) => {
          const is = now.get(id);
          if (is === undefined) return [`removed "${name}"`];
          return is === name ? [] : [`renamed "${name}" to "${is}"`];
        }),
        ...[...now].flatMap(([id, name]) => (before.has(id) ? [] : [`added "${name}"`])),
      ];
      return changes.length > 0 ? `The person has changed the workbook's sheets: ${changes.join(", ")}.` : undefined;
    },
    recall(names) {
      const state = openedFile(access);
      if (state === undefined || state === knownOf) return;
      const ids = new Map([...present()].map(([id, name]) => [name, id]));
      known = new Map(names.map((name) => [ids.get(name) ?? `removed ${name}`, name]));
      knownOf = state;
    },
    dispose() {
      watch?.dispose();
    },
  };
}
