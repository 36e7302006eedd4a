import { createContext, type ReactNode, useContext } from "react";
import { type Input, shownValue } from "./inputs.ts";
import { type RenderNode, readText, type Tree } from "./nodes.ts";
import type { Surface } from "./processor.ts";

interface SurfaceScope {
  readonly surface: Surface;
  readonly tree: Tree;
  readonly enter: (node: RenderNode, property: string, value: unknown) => void;
  /** Renders a property that contains a node or a list of nodes. */
  readonly draw: (children: unknown) => ReactNode;
}

export interface NodeProps {
  readonly node: RenderNode;
}

export const SurfaceContext = createContext<SurfaceScope | undefined>(undefined);

export function useSurface(): SurfaceScope {
  const scope = useContext(SurfaceContext);
  if (!scope) throw new Error("A component must be drawn within a surface");
  return scope;
}

export function useText(bound: unknown): string {
  return readText(useSurface().surface, bound);
}

/** Returns the value of an input, and the function that changes it. */
export function useBoundValue<Value>(node: RenderNode, input: Input<Value>): [Value, (value: Value) => void] {
  const { surface, enter } = useSurface();
  return [shownValue(surface, node, input), (value) => enter(node, input.property, value)];
}
