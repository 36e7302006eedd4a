import type { z } from "zod";

/** The groups in the order in which they are shown. */
export const GROUP_ORDER = ["text", "element", "insert", "table", "slide", "deck"] as const;

/** Text, element and table ops address an element, insert and slide ops a slide, deck ops nothing. */
export type OpGroup = (typeof GROUP_ORDER)[number];

interface Description {
  readonly group: OpGroup;
  /** The fields beside `op` and `target`, often followed by advice. Agents read it exactly as it is written. */
  readonly sig: string;
  /** The fields of a working op, without `op` and `target`. */
  readonly example?: Readonly<Record<string, unknown>>;
  /** Whether the op is refused if it has any other field than those of `fields` and `ownFields`. */
  readonly strict?: true;
  /** The fields that only the program itself sends. */
  readonly ownFields?: readonly string[];
  /** Whether the op is documented, but isn't offered to anyone yet. */
  readonly pending?: true;
}

/** An op that pages and agents can use. */
interface PublicOpDoc extends Description {
  readonly aiCallable?: undefined;
  /** The fields of the op in a page's request, besides `op` and `clientRef`. Lengths are in EMU. */
  readonly fields: z.ZodRawShape;
}

/** An op that only the program's own callers can use. */
interface InternalOpDoc extends Description {
  readonly aiCallable: false;
  readonly fields?: undefined;
}

/**
 * What is known of an op, except how it is carried out. Lengths in the texts are px, which the agents' server converts
 * before an op is run.
 */
export type OpDoc = PublicOpDoc | InternalOpDoc;
