import { CustomCommandExecutionError, type ICommandInfo, type ICommandService } from "@univerjs/core";

/** Called by a listener before the command runs. Whoever asked for it is told that nothing was done. */
export function refuseCommand(commands: ICommandService, command: Readonly<ICommandInfo>, reason: string): never {
  // The framework takes only those commands off its stack that came to an end.
  const running: unknown = Reflect.get(commands, "_commandExecutionStack");
  if (Array.isArray(running) && running.includes(command)) running.splice(running.indexOf(command), 1);
  throw new CustomCommandExecutionError(reason);
}
