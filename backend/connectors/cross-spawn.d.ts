/** `spawn` that also finds what Windows runs through `cmd.exe`, such as `npx`, and quotes its arguments for that. */
declare module "cross-spawn" {
  import type { ChildProcessWithoutNullStreams, SpawnOptionsWithStdioTuple, StdioPipe } from "node:child_process";

  export default function spawn(
    command: string,
    args: readonly string[],
    options: SpawnOptionsWithStdioTuple<StdioPipe, StdioPipe, StdioPipe>,
  ): ChildProcessWithoutNullStreams;
}
