/** Keeps what the person types into a slide's notes until the document has it. */
export interface StoredNotes {
  /** When the document was asked for them. */
  readonly askedAt: number;
  readonly text: string;
}

interface Place {
  readonly read: () => Promise<string>;
  readonly write: (text: string) => Promise<unknown>;
  /** Shows another text in the field, or the stored notes if there is none. */
  readonly show: (text: string | undefined) => void;
}

const joined = (above: string, typed: string) => (above && typed ? `${above}\n${typed}` : above || typed);

/**
 * The person may begin to type before the notes have loaded. Their text then goes below the notes, on a line of its
 * own.
 */
export function notesDraft({ read, write, show }: Place) {
  /** The text in the field. Undefined while it equals the stored notes. */
  let typed: string | undefined;
  /** The stored notes that the field lacks. Undefined until they are known. */
  let above: string | undefined;
  let isUnsent = false;
  let isComposing = false;
  let sends = 0;
  /** The time since which the document has everything that was typed here. Earlier answers are outdated. */
  let heldSince = 0;

  /** Completes the field, but not while an input method is composing, since that would interrupt it. */
  function complete(): void {
    if (!above || typed === undefined || isComposing) return;
    typed = joined(above, typed);
    above = "";
    show(typed);
  }

  function placeBelow(text: string): void {
    above ??= typed === undefined ? "" : text;
    complete();
  }

  async function commit(): Promise<void> {
    if (typed === undefined || !isUnsent) return;
    if (above === undefined) {
      placeBelow(await read());
      return commit();
    }
    const send = ++sends;
    isUnsent = false;
    try {
      await write(joined(above, typed));
      if (send === sends && !isUnsent) heldSince = performance.now();
    } catch (error) {
      isUnsent = true;
      throw error;
    }
  }

  return {
    commit,
    type(text: string): void {
      typed = text;
      isUnsent = true;
      heldSince = Infinity;
    },
    compose(isUnderWay: boolean): void {
      isComposing = isUnderWay;
      complete();
    },
    /** Takes what the document has answered. */
    load({ askedAt, text }: StoredNotes): void {
      if (above === undefined) placeBelow(text);
      else if (above === "" && askedAt > heldSince) {
        typed = undefined;
        show(undefined);
      }
    },
  };
}
