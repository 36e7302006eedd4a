/** The groups in the order in which they are shown. */
export const GROUP_ORDER = ["text", "element", "insert", "table", "slide", "deck"] as const;

/** Text, element and table ops address an element, insert and slide ops a slide, deck ops nothing. */
export type OpGroup = (typeof GROUP_ORDER)[number];

/** An op's description for agents. Lengths here are px, which the agents' server converts before an op is run. */
export interface OpDoc {
  readonly group: OpGroup;
  /** The fields beside `op` and `target`, often followed by advice. Agents read it exactly as it is written. */
  readonly sig: string;
  /** The fields of a working op, without `op` and `target`. */
  readonly example?: Readonly<Record<string, unknown>>;
  /** Whether only the program's own callers can use the op. If absent, agents can use it, too. */
  readonly aiCallable?: false;
  /** Whether the op is documented, but isn't offered to anyone yet. */
  readonly pending?: true;
}
