/** The state of the layer over the grid: its revision, and the selected object. */
import type { IUndoRedoItem } from "@univerjs/core";
import { create } from "zustand";
import type { Surface } from "./surface.ts";

/** A part of a chart that people can point at. */
export type ChartElement =
  | { readonly kind: "chart" | "title" | "legend" | "value-axis" | "category-axis" }
  | { readonly kind: "series"; readonly seriesIndex: number }
  | { readonly kind: "point"; readonly seriesIndex: number; readonly pointIndex: number };

/** The state of the edited text in the selected object. */
interface Typing {
  /** The undo step in which the object was inserted, if it is new. Typing its text becomes a part of that step. */
  readonly inserted?: IUndoRedoItem | undefined;
  /** Text that was typed while the object itself had the focus. It is appended to the object's text. */
  readonly typed?: string | undefined;
}

interface VisualState {
  readonly surface: Surface | undefined;
  /** Increases whenever objects have to be drawn again. */
  readonly revision: number;
  readonly selectedId: string | undefined;
  readonly element: ChartElement | undefined;
  readonly typing: Typing | undefined;
  /** The text that is being composed with an input method while the object itself is selected. */
  readonly composed: string;
  /** The position of the object's open menu in the window. */
  readonly menuAt: { readonly x: number; readonly y: number } | undefined;
}

export const visualStore = create<VisualState>(() => ({
  surface: undefined,
  revision: 0,
  selectedId: undefined,
  element: undefined,
  typing: undefined,
  composed: "",
  menuAt: undefined,
}));

export function refreshVisuals(): void {
  visualStore.setState(({ revision }) => ({ revision: revision + 1 }));
}

export function selectVisual(selectedId: string | undefined, element?: ChartElement): void {
  visualStore.setState({ selectedId, element, typing: undefined, composed: "" });
}

/** Selects the object, with the caret in its text. */
export function typeInVisual(selectedId: string, typing: Typing = {}): void {
  visualStore.setState({ selectedId, element: undefined, typing, composed: "" });
}
