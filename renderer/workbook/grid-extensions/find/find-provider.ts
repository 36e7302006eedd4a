import {
  FindDirection,
  type FindModel,
  type IFindQuery,
  type IFindReplaceProvider,
  IFindReplaceService,
} from "@univerjs/find-replace";
import type { CellArea } from "../../../../shared/workbook/index.ts";
import { ExtendedFindModel, type FindDeps, severalSelected } from "./extended-find-model.ts";
import { searchGridCells } from "./grid-search.ts";
import type { CellMatch } from "./matching.ts";
import { enterReplacedTexts } from "./replaced-cell.ts";

interface GridFindModel {
  readonly _matches: readonly (CellMatch | undefined)[];
  _findNextMatchByRange(matches: readonly CellMatch[], selected: CellArea): [CellMatch | undefined, number];
}

/** A search begins at the selected cell, and goes on from the top. The grid would begin with the last match. */
function beginAtSelection(model: FindModel, { findDirection }: IFindQuery): void {
  const place = ({ startRow, startColumn }: Pick<CellArea, "startRow" | "startColumn">) =>
    findDirection === FindDirection.ROW ? [startRow, startColumn] : [startColumn, startRow];
  const grid = model as unknown as GridFindModel;
  grid._findNextMatchByRange = (matches, selected) => {
    const [line = 0, at = 0] = place(selected);
    const match =
      matches.find(({ range }) => {
        const [matchLine = 0, matchAt = 0] = place(range.range);
        return matchLine > line || (matchLine === line && matchAt >= at);
      }) ?? matches[0];
    return [match, grid._matches.indexOf(match)];
  };
}

/** Finds what the grid finds, and in a workbook that is not whole in the grid, what the file has beside that. */
export function installFindReplaceProvider(deps: FindDeps): () => void {
  const service = deps.runtime.univer.__getInjector().get(IFindReplaceService);
  const providers = service.getProviders();
  const wrapped = new Set<IFindReplaceProvider>();
  let models: ExtendedFindModel[] = [];
  let generation = 0;

  /** Others may come at any time. */
  function takeOver(): void {
    for (const other of [...providers]) {
      if (other === provider) continue;
      providers.delete(other);
      searchGridCells(deps, other);
      wrapped.add(other);
    }
  }

  function begin(): number {
    takeOver();
    for (const model of models) model.dispose();
    models = [];
    return ++generation;
  }

  const provider: IFindReplaceProvider = {
    async find(query) {
      const own = begin();
      const found: FindModel[] = [];
      for (const other of wrapped) found.push(...(await other.find(query)));
      for (const model of found) {
        enterReplacedTexts(model, deps.runtime, deps, query);
        beginAtSelection(model, query);
      }
      const lazy = deps.lazyWorkbookRef.current;
      if (!lazy || lazy.flags.preloadComplete || own !== generation) return found;
      models = found.map((model) => new ExtendedFindModel(model, lazy, query, deps, () => own === generation));
      return models;
    },
    terminate() {
      begin();
      for (const other of wrapped) other.terminate();
    },
  };

  // For the form, which says what is searched.
  const activeSheet = () => deps.runtime.api.getActiveWorkbook()?.getActiveSheet();
  Object.assign(service, { areSeveralSelected: () => severalSelected(activeSheet()).length > 0 });
  const registration = service.registerFindReplaceProvider(provider);
  takeOver();
  return () => {
    begin();
    registration.dispose();
    for (const other of wrapped) providers.add(other);
    wrapped.clear();
  };
}
