import {
  type CommandListener,
  CustomCommandExecutionError,
  type ICommandInfo,
  type ICommandService,
  type IDisposable,
} from "@univerjs/core";

/** Called by a listener before the command runs. Whoever asked for it is told that nothing was done. */
export function refuseCommand(commands: ICommandService, command: Readonly<ICommandInfo>, reason: string): never {
  // The framework takes only those commands off its stack that came to an end.
  const running: unknown = Reflect.get(commands, "_commandExecutionStack");
  if (Array.isArray(running) && running.includes(command)) running.splice(running.indexOf(command), 1);
  throw new CustomCommandExecutionError(reason);
}

/** For what may refuse: others already act on a command that is only about to run, as the engine does with formulas. */
export function beforeAllOthers(commands: ICommandService, listener: CommandListener): IDisposable {
  const hook = commands.beforeCommandExecuted(listener);
  const listeners: unknown = Reflect.get(commands, "_beforeCommandExecutionListeners");
  if (Array.isArray(listeners)) listeners.unshift(...listeners.splice(listeners.indexOf(listener), 1));
  return hook;
}
