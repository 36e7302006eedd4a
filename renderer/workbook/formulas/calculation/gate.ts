/** Manual calculation: while it is chosen, the engine waits until it is asked. */
import { ICommandService } from "@univerjs/core";
import { SetFormulaCalculationStartMutation } from "@univerjs/engine-formula";
import { type GridRuntime, refuseCommand } from "../../grid/index.ts";

interface CalculationGate {
  /** The user has chosen manual calculation. */
  manual: boolean;
  /** The next calculation is let through. */
  allowNext: boolean;
}

const gates = new WeakMap<GridRuntime, CalculationGate>();

/** Each grid has one. What it holds back is not lost: the engine adds it to its next calculation. */
export function calculationGate(runtime: GridRuntime): CalculationGate {
  const known = gates.get(runtime);
  if (known) return known;
  const gate: CalculationGate = { manual: false, allowNext: false };
  gates.set(runtime, gate);
  const commands = runtime.univer.__getInjector().get(ICommandService);
  commands.beforeCommandExecuted((command) => {
    if (command.id !== SetFormulaCalculationStartMutation.id || !gate.manual || gate.allowNext) return;
    const { params } = command;
    if (params && "forceCalculation" in params && params.forceCalculation === true) return;
    refuseCommand(commands, command, "manual calculation mode");
  });
  return gate;
}
