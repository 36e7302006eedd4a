import {
  type CommandListener,
  CustomCommandExecutionError,
  type ICommandInfo,
  type ICommandService,
  type IDisposable,
} from "@univerjs/core";

/**
 * Refuses a command. It has to be called by a listener before the command runs. The caller of the command gets an
 * error.
 */
export function refuseCommand(commands: ICommandService, command: Readonly<ICommandInfo>, reason: string): never {
  // The grid doesn't remove refused commands from its stack of running ones.
  const running: unknown = Reflect.get(commands, "_commandExecutionStack");
  if (Array.isArray(running) && running.includes(command)) running.splice(running.indexOf(command), 1);
  throw new CustomCommandExecutionError(reason);
}

/**
 * Adds a listener before all others. This is needed for refusing commands, since others, such as the engine's, already
 * act before the command runs.
 */
export function listenFirst(commands: ICommandService, listener: CommandListener): IDisposable {
  const hook = commands.beforeCommandExecuted(listener);
  const listeners: unknown = Reflect.get(commands, "_beforeCommandExecutionListeners");
  if (Array.isArray(listeners)) listeners.unshift(...listeners.splice(listeners.indexOf(listener), 1));
  return hook;
}
