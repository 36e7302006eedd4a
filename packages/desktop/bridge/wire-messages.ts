/** The messages between a page's bridge and the main process. */
import type { Point } from "../base/rectangles.ts";

export interface Modifiers {
  readonly control: boolean;
  readonly meta: boolean;
  readonly shift: boolean;
  readonly alt: boolean;
}

/** A key, as in `KeyboardEvent.key` but in upper or lower case. Modifiers that aren't mentioned must not be pressed. */
export interface Shortcut extends Partial<Modifiers> {
  readonly key: string;
}

export interface KeyInput extends Modifiers {
  readonly type: "keyDown" | "keyUp";
  readonly key: string;
  readonly code: string;
  readonly isAutoRepeat: boolean;
  readonly isComposing: boolean;
  /** Whether the key was hidden from the page. */
  readonly intercepted: boolean;
}

export interface MouseInput extends Point {
  readonly type: "mouseDown" | "mouseUp" | "mouseWheel";
  readonly intercepted: boolean;
}

/** The settings of the main process for all documents of the page. */
export interface PageConduct {
  readonly visible: boolean;
  readonly inputBlocked: boolean;
  readonly interceptedKeys: readonly Shortcut[];
}

/** The reports that all documents in the main frame send, whatever their origin is. */
export type Observation =
  | { readonly kind: "title"; readonly title: string }
  | { readonly kind: "focus"; readonly focused: boolean }
  | { readonly kind: "input"; readonly input: KeyInput | MouseInput }
  | { readonly kind: "context-menu"; readonly at: Point }
  | { readonly kind: "outside-navigation" | "link-to-window"; readonly url: string };

export type PortMessage =
  | { readonly kind: "port-message"; readonly port: number; readonly message: unknown }
  | { readonly kind: "port-close"; readonly port: number };

/** The calls that are only accepted from documents of the origin that the program has loaded. */
export type BridgeCall =
  | { readonly kind: "invoke"; readonly id: number; readonly channel: string; readonly args: unknown[] }
  | { readonly kind: "send"; readonly channel: string; readonly args: unknown[] }
  | { readonly kind: "port-open"; readonly port: number; readonly channel: string; readonly message: unknown }
  /** Asks for the path of a file object. The page keeps the object under the number `heldId`. */
  | { readonly kind: "file-path"; readonly id: number; readonly heldId: number }
  | { readonly kind: "bridge-failed"; readonly error: unknown }
  | PortMessage;

export type FromPage = Observation | BridgeCall;

export type ToPage =
  | { readonly kind: "conduct"; readonly conduct: PageConduct }
  | { readonly kind: "event"; readonly channel: string; readonly args: unknown[] }
  | { readonly kind: "reply"; readonly id: number; readonly value: unknown }
  | { readonly kind: "failure"; readonly id: number; readonly error: unknown }
  | PortMessage;
