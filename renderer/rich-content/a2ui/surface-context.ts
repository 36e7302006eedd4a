import { createContext, type ReactNode, useContext, useState } from "react";
import { type Input, shownValue } from "./inputs.ts";
import { pathOf, type RenderNode, readText, type Tree } from "./nodes.ts";
import type { Surface } from "./processor.ts";

export interface SurfaceScope {
  readonly surface: Surface;
  readonly tree: Tree;
  readonly setData: (path: string, value: unknown) => void;
  /** Draws a property that holds a node or a list of them. */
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

/** An input's value lives in the surface's data, or in the input itself when it is bound to no path. */
export function useBoundValue<Value>(node: RenderNode, input: Input<Value>): [Value, (value: Value) => void] {
  const { surface, setData } = useSurface();
  const [own, setOwn] = useState<Value>();
  const path = pathOf(node.properties[input.property]);
  const shown = shownValue(surface, node, input);
  return path === undefined ? [own ?? shown, setOwn] : [shown, (value) => setData(path, value)];
}
