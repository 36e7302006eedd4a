import { type IAccessor, ICommandService, IConfirmService } from "@univerjs/core";
import { IFindReplaceService, ReplaceAllMatchesCommand } from "@univerjs/find-replace";
import { combineLatest, filter, firstValueFrom, map } from "rxjs";
import { pause } from "../../../../shared/index.ts";
import { type Disposer, type GridRuntime, inReverse, refuseCommand, wrapMethod } from "../../grid/index.ts";

/**
 * The delay with which the panel applies changes of its fields. A search that starts earlier is interrupted by that.
 */
const FIELD_DELAY_MS = 200;

/**
 * Stands for the matches while they aren't known yet. The panel only checks whether there are any, and then enables its
 * button.
 */
const UNKNOWN_MATCHES = [{}];

const CONFIRMED = { confirm: async () => true };

/** Allows replacing all matches before the text was searched for. The search is then done first. */
export function replaceUnsearched({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const service = injector.get(IFindReplaceService);
  const commands = injector.get(ICommandService);
  const found$ = service.replaceables$;
  let wanted = "";
  let isSearched = false;
  let changedAt = 0;
  const subscription = service.state$.subscribe(({ inputtingFindString, findCompleted }) => {
    wanted = inputtingFindString;
    isSearched = findCompleted;
    changedAt = performance.now();
  });
  const canReplace$ = combineLatest([found$, service.state$]).pipe(
    map(([found, { inputtingFindString, findCompleted }]) =>
      found.length === 0 && inputtingFindString && !findCompleted ? UNKNOWN_MATCHES : found,
    ),
  );
  Object.assign(service, { replaceables$: canReplace$ });

  async function search(): Promise<boolean> {
    for (let rest = FIELD_DELAY_MS; rest > 0; rest = changedAt + FIELD_DELAY_MS - performance.now())
      await pause(Math.min(rest, FIELD_DELAY_MS));
    service.changeFindString(wanted);
    service.find();
    // Nothing is replaced if the panel was closed meanwhile.
    await firstValueFrom(service.state$.pipe(filter(({ findCompleted, revealed }) => findCompleted || !revealed)));
    return (await firstValueFrom(found$)).length > 0;
  }

  const listener = commands.beforeCommandExecuted((command) => {
    if (command.id !== ReplaceAllMatchesCommand.id || isSearched || !wanted) return;
    void search().then((hasFound) => hasFound && commands.executeCommand(command.id));
    refuseCommand(commands, command, "the text is searched for first");
  });
  return inReverse([
    () => Object.assign(service, { replaceables$: found$ }),
    () => subscription.unsubscribe(),
    () => listener.dispose(),
    // The grid would ask for confirmation, which isn't needed, since everything can be undone in one step.
    wrapMethod(ReplaceAllMatchesCommand, "handler", (replace) => (accessor, params) => {
      const get = (...asked: [never]) => (asked[0] === IConfirmService ? CONFIRMED : accessor.get(...asked));
      return replace({ get } as IAccessor, params);
    }),
  ]);
}
