/**
 * Type declarations for a `spawn` that also works for commands which Windows runs with `cmd.exe`, such as `npx`, and
 * quotes their arguments accordingly.
 */
declare module "cross-spawn" {
  import type {
    ChildProcessWithoutNullStreams,
    SpawnOptions,
    SpawnOptionsWithStdioTuple,
    StdioPipe,
  } from "node:child_process";

  function spawn(
    command: string,
    args: readonly string[],
    options: SpawnOptionsWithStdioTuple<StdioPipe, StdioPipe, StdioPipe>,
  ): ChildProcessWithoutNullStreams;
  namespace spawn {
    /** Parses a command. On Windows, `file` is the path where the command was found. */
    function _parse(command: string, args: readonly string[], options: SpawnOptions): { readonly file?: string | null };
  }
  export default spawn;
}
