/**
 * Updates formulas when the names in them change. The engine replaces names by their meanings when it parses a formula,
 * and caches the result by the formula's text. It doesn't store the names. So a formula would still refer to the old
 * cells after its name was changed, and another workbook with the same formula would use them, too.
 */
import {
  IDefinedNamesService,
  type IDefinedNamesUpdateEvent,
  IFunctionService,
  LexerNode,
  LexerTreeBuilder,
} from "@univerjs/engine-formula";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";

/** The grid's store of defined names, which it doesn't export. */
interface NameStore {
  _updateCache(unitId: string): void;
  _update(change: IDefinedNamesUpdateEvent): void;
  getValueByName: IDefinedNamesService["getValueByName"];
  getAllDefinedNamesIsEmpty: IDefinedNamesService["getAllDefinedNamesIsEmpty"];
}

/**
 * Combines the updates of defined names. An inserted row changes thousands of them in some workbooks. The grid
 * would update its index of all names after each change, which takes many seconds.
 */
function changeNamesTogether(names: NameStore, onChange: () => void): Disposer {
  const outdated = new Set<string>();
  const index = names._updateCache.bind(names);
  let pendingUpdates: IDefinedNamesUpdateEvent[] = [];
  return inReverse([
    wrapMethod(names, "_updateCache", () => (unitId) => void outdated.add(unitId)),
    wrapMethod(names, "getValueByName", (find) => (unitId, name) => {
      if (outdated.delete(unitId)) index(unitId);
      return find(unitId, name);
    }),
    wrapMethod(names, "_update", (tell) => (change) => {
      onChange();
      if (pendingUpdates.length === 0)
        queueMicrotask(() => {
          const changes = pendingUpdates;
          pendingUpdates = [];
          for (const one of joinedChanges(changes)) tell(one);
        });
      pendingUpdates.push(change);
    }),
  ]);
}

/** Combines successive changes of the same kind. */
function joinedChanges(changes: readonly IDefinedNamesUpdateEvent[]): IDefinedNamesUpdateEvent[] {
  const joined: IDefinedNamesUpdateEvent[] = [];
  for (const change of changes) {
    const last = joined.at(-1);
    if (last?.type !== change.type || last.unitId !== change.unitId)
      joined.push({ ...change, definedNames: [...change.definedNames] });
    else for (const name of change.definedNames) last.definedNames.push(name);
  }
  return joined;
}

export function installFormulaNames({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const lexer = injector.get(LexerTreeBuilder);
  const functions = injector.get(IFunctionService);
  const names = injector.get(IDefinedNamesService) as unknown as NameStore;
  let haveChanged = false;
  return inReverse([
    changeNamesTogether(names, () => {
      haveChanged = true;
      functions.deleteFormulaAstCacheKey("");
    }),
    // Without any names, the engine looks for none in formulas. After the last one is deleted, its meaning would stay.
    wrapMethod(names, "getAllDefinedNamesIsEmpty", (areNone) => () => !haveChanged && areNone()),
    wrapMethod(lexer, "treeBuilder", (build) => (formula, isForComputing, names) => {
      if (!names) return build(formula, isForComputing);
      const used = new Set<string>();
      const tree = build(formula, isForComputing, {
        ...names,
        getValueByName(unitId, name) {
          const found = names.getValueByName(unitId, name);
          // These include names that don't exist yet. A name in another case is listed in its defined form, too.
          used.add(name).add(found?.name ?? name);
          return found;
        },
      });
      if (tree instanceof LexerNode) tree.setDefinedNames([...used]);
      return tree;
    }),
  ]);
}
