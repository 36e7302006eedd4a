/** The types of ops: the record that is sent, and the definition that carries it out. */
import { isRecord } from "../../shared/index.ts";
import type { OpenedPptx, SlideElement, SlideModel } from "../file/index.ts";

/** An op as it was sent. Only its name is certain; every other field is unchecked. Lengths are EMU. */
export interface OpRecord {
  op: string;
  [field: string]: unknown;
}

/** The target of an op, unchecked like the rest of it. */
export interface OpTarget {
  /** An index from 0, or a durable slide id. */
  readonly slide?: unknown;
  /** An element's id, durable id or "e_" and its shape id, or "@" and the `clientRef` of an earlier op. */
  readonly el?: unknown;
  /** The path of a master or layout; it takes precedence over `slide`. */
  readonly part?: unknown;
  /** The group, if the op itself has no `group`. */
  readonly group?: unknown;
}

/** The state on which the ops of one pass of a transaction work. */
export interface OpContext {
  readonly opened: OpenedPptx;
  /** The masters and layouts parsed so far, by path. */
  readonly parts: Map<string, SlideModel>;
  /** The masters and layouts that ops addressed; they are written back when the pass ends. */
  readonly touchedParts: Set<string>;
  /** The durable ids of the elements that were created under a `clientRef`. */
  readonly clientRefs: Map<string, string>;
  /** A table or group with edited cells or children that haven't been read again yet, since more edits may follow. */
  unread?: { readonly slide: SlideModel; readonly element: SlideElement; readonly parts: Set<string> } | undefined;
}

export interface OpOutcome {
  /** The value that the op replaced. */
  before?: unknown;
  /** The value that the op set, or a summary of the change. */
  after?: unknown;
  /** The ids of what the op created, in order. */
  created?: string[];
  /** A notice for the user about an adjustment that the op has made. */
  notice?: string;
}

/**
 * The records that an op may change. A "slide" op only changes the slide that its `target.slide` names, since earlier
 * states of the document share all others. "deck" ops change the list of slides: they may replace a record, but not
 * change an existing one (`fork.ts` has the exception). "global" ones may change anything.
 */
export type MutationScope = "slide" | "deck" | "global";

/** What the workspace and the agents' server need to know about an op. */
interface OpTraits {
  readonly scope: MutationScope;
  /** Whether the op handles `unread` parts itself. For any other op, these are read first. */
  readonly leavesUnread?: true;
  /**
   * Whether the op names lines, cells or points by their places, or replaces a text or a list. It would do something
   * else if others had changed the element. All other ops set a value, or concern an element or a slide as a whole.
   */
  readonly buildsOnContent?: true;
  /** Whether the op sets colours. If a person chooses one of the theme, it is stored as a reference. */
  readonly setsColors?: true;
  /** Whether agents are told the new state, since it isn't visible on the page. */
  readonly answersState?: true;
}

interface OpDefinition<Checked> extends OpTraits {
  /** Resolves the target and reads the fields, or throws. Changes nothing in the deck. */
  validate(op: OpRecord, ctx: OpContext): Checked;
  /** Makes the change. `checked` comes from `validate` on the same deck, immediately before. */
  apply(checked: Checked, ctx: OpContext, op: OpRecord): OpOutcome;
}

export interface RegisteredOp extends OpTraits {
  /** Runs twice in a transaction, on the planning fork and on the real deck, and must do the same on both. */
  run(op: OpRecord, ctx: OpContext): OpOutcome;
}

export function defineOp<Checked>({ validate, apply, ...traits }: OpDefinition<Checked>): RegisteredOp {
  return { ...traits, run: (op, ctx) => apply(validate(op, ctx), ctx, op) };
}

export function isOpRecord(value: unknown): value is OpRecord {
  return isRecord(value) && typeof value.op === "string";
}

/** An op's target. Empty if it has none. */
export function targetOf(op: OpRecord): OpTarget {
  return isRecord(op.target) ? op.target : {};
}
