/** Runs the calls of an answer one after another. Each of them gets a result, even if it fails. */
import { compact, errorMessage } from "../../shared/index.ts";
import type { AgentToolCall, AgentToolResult } from "../messages.ts";
import { utf8Size } from "../text-size.ts";
import { fittingOutput } from "./compaction.ts";
import type { ToolExecution } from "./contract.ts";
import { roomForOutputs } from "./model-room.ts";
import type { Run } from "./run-state.ts";

/** The minimum size of an output in bytes, however many calls there are. */
const MIN_OUTPUT = 300;
const NOT_EXECUTED = "(the user stopped the run; this tool was not executed)";

export async function runToolCalls<Snapshot>(
  run: Run<Snapshot>,
  calls: readonly AgentToolCall[],
): Promise<AgentToolResult[]> {
  const results: AgentToolResult[] = [];
  let room = roomForOutputs(run);
  for (const [index, call] of calls.entries()) {
    const share = Math.max(MIN_OUTPUT, room / (calls.length - index));
    const { output: whole, isError = false, images } = await handleCall(run, call, share);
    const output = fittingOutput(whole, share);
    room -= utf8Size(output);
    const shown = run.options.toolImages && images?.length ? images : undefined;
    results.push(compact({ id: call.id, name: call.name, output, isError, images: shown }));
  }
  return results;
}

async function handleCall<Snapshot>(run: Run<Snapshot>, call: AgentToolCall, room: number): Promise<ToolExecution> {
  if (run.signal.aborted) return failed(call, NOT_EXECUTED);
  const refusal = refusalOf(call);
  if (refusal) {
    run.inputParseFails++;
    const execution = failed(call, refusal);
    run.events.onToolExecuted?.({ call, execution });
    return execution;
  }
  run.inputParseFails = 0;
  run.events.onToolStart?.(call);
  const { execution, snapshot } = await execute(run, call, room);
  run.executedCalls.push({ name: call.name, ok: !execution.isError });
  run.mutationSeen ||= execution.mutated === true;
  run.events.onToolExecuted?.(compact({ call, execution, snapshotBefore: execution.mutated ? snapshot : undefined }));
  return execution;
}

async function execute<Snapshot>(
  { options, signal, mutationSeen }: Run<Snapshot>,
  call: AgentToolCall,
  room: number,
): Promise<{ execution: ToolExecution; snapshot?: Snapshot | undefined }> {
  try {
    const snapshot = mutationSeen ? undefined : await options.captureSnapshot?.();
    if (signal.aborted) return { execution: failed(call, NOT_EXECUTED) };
    return { execution: await options.skill.executeTool(call, signal, room), snapshot };
  } catch (error) {
    return { execution: failed(call, errorMessage(error)) };
  }
}

function refusalOf({ truncated, inputError }: AgentToolCall): string | undefined {
  if (truncated) {
    return "Tool arguments were cut off by the output length limit; the tool was not executed. Split this operation into several smaller tool calls (less content per call) and try again.";
  }
  if (!inputError) return undefined;
  return `Tool input JSON failed to parse; the tool was not executed: ${inputError}\nFix the arguments (make sure quotes inside strings are escaped) and call again.`;
}

function failed({ name }: AgentToolCall, output: string): ToolExecution {
  return { output, isError: true, summary: name };
}
